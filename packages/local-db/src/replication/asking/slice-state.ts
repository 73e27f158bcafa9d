import { acquisitionHashSql } from '../../mirror/internal-tables/replication-tables.ts'
import { type AcquisitionReceipt, acquisitionReceiptSchema } from '../slices/coverage.ts'
import type { SlicePage } from '../slices/held-pages.ts'

export interface SliceRecord extends SlicePage {
  /** The receipt, when the page was ever read. */
  value: unknown
  /** Whether it still holds. */
  fresh: boolean | null
  is_queued: boolean
  /** It is to be read again, whatever the mirror holds. */
  is_forced: boolean | null
  error: string | null
}

/** What is known of the pages in a JSON list. */
export const SLICE_RECORDS_SQL = `
  SELECT wanted.table_name, wanted.acquisition, coverage.value, coverage.fresh,
    request.table_name IS NOT NULL AS is_queued, request.force_refresh AS is_forced, request.error
  FROM (
    SELECT *, ${acquisitionHashSql('acquisition')} AS acquisition_hash
    FROM jsonb_to_recordset($1::jsonb) AS page (table_name text, acquisition text)
  ) AS wanted
  LEFT JOIN _sync_coverage AS coverage USING (table_name, acquisition_hash, acquisition)
  LEFT JOIN _sync_requests AS request USING (table_name, acquisition_hash, acquisition)`

export type SliceState =
  | { kind: 'held'; receipt: AcquisitionReceipt; isQueued: boolean }
  | { kind: 'queued' }
  | { kind: 'missing' }
  | { kind: 'failed'; message: string }

export function sliceState({ value, fresh, is_queued: isQueued, is_forced, error }: SliceRecord): SliceState {
  if (error !== null) return { kind: 'failed', message: error }
  const receipt = fresh && !is_forced ? acquisitionReceiptSchema.safeParse(value).data : undefined
  if (receipt) return { kind: 'held', receipt, isQueued }
  return { kind: isQueued ? 'queued' : 'missing' }
}
