import { backoffMs } from '@zenqo/contracts/backoff.ts'
import { sleep } from '@zenqo/contracts/time.ts'
import { workspacePrefix } from '../table-key.ts'
import type { Leader } from './acquire-page.ts'

/** Has requests served anew that have failed, but for those of a table that the server doesn't offer. */
export const retryAcquisitionRequests = (leader: Leader) =>
  askAgain(leader, `NOT starts_with(error, 'Shape unavailable:')`)

/** A table that the server didn't offer, or a key that didn't fit, may be fine by now. */
export const clearOldRefusals = (leader: Leader) => askAgain(leader, `error ~ '^(Shape unavailable:|index row size )'`)

async function askAgain({ db }: Leader, condition: string) {
  await db.replayableTransaction(transaction =>
    transaction.exec(
      `UPDATE _sync_requests
       SET error = NULL, requested_at = greatest(clock_timestamp(), requested_at + interval '1 microsecond')
       WHERE starts_with(table_name, $1) AND ${condition}`,
      [workspacePrefix(db.admission.admission.workspaceId)],
    ),
  )
}

/** A failure that comes so long after the last retry has nothing to do with it. */
const CALM_MS = 60_000

/**
 * Answers what to call when a request has failed: it is served anew, at growing intervals. Nobody else would ask for a
 * directory's next page, and all the pages after it would be missing.
 */
export function createRequestRetries(leader: Leader): () => Promise<void> {
  const { time, signal } = leader
  let attempt = 0
  let retriedAt = time.monotonic()
  let isWaiting = false
  return async function retryLater() {
    if (isWaiting || signal.aborted) return
    isWaiting = true
    if (time.monotonic() - retriedAt > CALM_MS) attempt = 0
    await sleep(time, backoffMs(attempt++), signal).catch(() => {})
    isWaiting = false
    retriedAt = time.monotonic()
    if (!signal.aborted) await retryAcquisitionRequests(leader).catch(retryLater)
  }
}
