import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import { requestAcquisition } from '@zenqo/local-db/replication/asking/request-acquisition.ts'
import type { Acquisition } from '@zenqo/local-db/replication/slices/acquisition.ts'
import { loadingPolicies } from '@zenqo/local-db/schema/loading-policies.ts'
import type { AcquisitionDescriptor } from './acquisition-descriptors.ts'

/** Has a slice read into the mirror, its later pages too when it `isFollowed`. */
export async function followAcquisition(
  db: AdmittedDb,
  { table, acquisition }: AcquisitionDescriptor,
  signal: AbortSignal,
  isFollowed: boolean,
) {
  let page: Acquisition | null = acquisition
  while (page && !signal.aborted) {
    const { next }: { next: Acquisition | null } = await requestAcquisition(db, table, page, { signal })
    page = isFollowed ? next : null
  }
}

const RANGES: readonly Acquisition['kind'][] = ['current', 'window', 'history', 'related', 'lookup']

/** Directories and mail are read as far as the user scrolls, everything else whole. */
export const isReadWhole = ({ table, acquisition: { kind } }: AcquisitionDescriptor) =>
  RANGES.includes(kind) || (kind === 'page' && loadingPolicies[table]?.kind === 'configuration')
