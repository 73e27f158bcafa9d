import type { LocalDbTransaction } from '../../engine/local-db.ts'
import { acquisitionHashSql } from '../../mirror/internal-tables/replication-tables.ts'
import { loadingPolicies } from '../../schema/loading-policies.ts'
import { ACQUISITION_PRIORITY_SQL } from '../asking/acquisition-priority.ts'
import { INSERT_REQUESTS_SQL, type SliceRequest } from '../asking/request-queue.ts'
import { acquisitionKey } from '../slices/acquisition-key.ts'
import { parseAcquisition } from '../slices/acquisition.ts'
import { findHeldPage, holdsDirectory } from '../slices/held-pages.ts'
import { tableOfKey } from '../table-key.ts'

export interface QueuedRequest extends SliceRequest {
  /** The time of the request as text. It changes when the request is repeated. */
  requested_at: string
}

/** For each of a workspace's tables the request that comes next, the most urgent first. `$1`: the workspace's prefix. */
export const QUEUE_HEADS_SQL = `
  SELECT table_name, acquisition, requested_at::text, force_refresh
  FROM (
    SELECT DISTINCT ON (table_name) *, ${ACQUISITION_PRIORITY_SQL} AS priority
    FROM _sync_requests
    WHERE error IS NULL AND starts_with(table_name, $1)
    ORDER BY table_name, priority, requested_at, acquisition
  ) AS head
  ORDER BY priority, head.requested_at, table_name
  LIMIT 32`

const THIS_REQUEST = `table_name = $1 AND acquisition_hash = ${acquisitionHashSql('$2')} AND acquisition = $2
  AND requested_at = $3::timestamptz`
const idOf = ({ table_name, acquisition, requested_at }: QueuedRequest) => [table_name, acquisition, requested_at]

/** Takes a served request off the queue, unless it was repeated meanwhile. A directory goes on by itself. */
export async function finishRequest(transaction: LocalDbTransaction, request: QueuedRequest) {
  const { rows } = await transaction.query(
    `DELETE FROM _sync_requests WHERE ${THIS_REQUEST} RETURNING 1`,
    idOf(request),
  )
  if (rows.length > 0) await queueNextPage(transaction, request)
}

async function queueNextPage(
  transaction: LocalDbTransaction,
  { table_name, acquisition, force_refresh }: SliceRequest,
) {
  const table = tableOfKey(table_name)
  if (parseAcquisition(acquisition).kind !== 'page' || loadingPolicies[table]?.kind !== 'directory') return
  const next = (await findHeldPage(transaction, { table_name, acquisition }))?.next
  if (!next || (!force_refresh && (await holdsDirectory(transaction, table_name)))) return
  const request = { table_name, acquisition: acquisitionKey(table, next), force_refresh }
  await transaction.query(INSERT_REQUESTS_SQL, [JSON.stringify([request])])
}

/** Records why a request failed, which rejects its waiting callers. */
export async function failRequest(transaction: LocalDbTransaction, request: QueuedRequest, message: string) {
  await transaction.query(`UPDATE _sync_requests SET error = $4 WHERE ${THIS_REQUEST}`, [...idOf(request), message])
}
