import { isFinal } from '@zenqo/local-db/engine/admission/admission-fence.ts'
import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import { useMemo } from 'react'
import { useLocalDb } from '../local-db-provider/use-local-db.ts'

/** The database under one lease. What was read under it may be shown for as long as there is a lease on that database. */
export interface Lease {
  db: AdmittedDb
  epoch: number
}

/** A lease that has lapsed fails whatever still reads under it. That is no error: the next lease reads again. */
export const hasLapsed = ({ db, epoch }: Lease) => db.admission.epoch !== epoch

/**
 * The lease stays the same object until it lapses, and is null without a database and once access has ended for good.
 * `canRead`: whether the database answers now.
 */
export function useLease(): { lease: Lease | null; canRead: boolean } {
  const { db, status } = useLocalDb()
  const epoch = db?.admission.epoch ?? 0
  const access = db?.admission.accessState
  const admitted = access && !isFinal(access) ? db : null
  const lease = useMemo(() => admitted && { db: admitted, epoch }, [admitted, epoch])
  return { lease, canRead: status !== 'error' && access === 'active' }
}
