import { workspacePrefix } from '../table-key.ts'
import type { Leader } from './acquire-page.ts'

/**
 * Queues failed requests again, except those of a table that the server doesn't offer. A request without an error may
 * have failed too, when the error could not be written; it keeps its place in the queue.
 */
export const retryAcquisitionRequests = (leader: Leader) =>
  askAgain(leader, `(error IS NULL OR NOT starts_with(error, 'Shape unavailable:'))`)

/** A table that the server didn't offer, or a key that didn't fit, may be fine by now. */
export const clearOldRefusals = (leader: Leader) => askAgain(leader, `error ~ '^(Shape unavailable:|index row size )'`)

async function askAgain({ db }: Leader, condition: string) {
  await db.replayableTransaction(transaction =>
    transaction.exec(
      `UPDATE _sync_requests
       SET error = NULL, requested_at = greatest(
         CASE WHEN error IS NOT NULL THEN clock_timestamp() END, requested_at + interval '1 microsecond'
       )
       WHERE starts_with(table_name, $1) AND ${condition}`,
      [workspacePrefix(db.admission.admission.workspaceId)],
    ),
  )
}
