import { backoffMs } from '@zenqo/contracts/backoff.ts'
import type { SqlRunner } from '../../engine/sql-runner.ts'
import { settleOutboxIntent } from '../ledger/settle-intent.ts'
import { MAX_ATTEMPTS_BEFORE_PARK, type OutboxOp } from '../queue/outbox-op.ts'
import type { FlushRun } from './flush-run.ts'
import type { SendOutcome } from './send-outcome.ts'

const PARK_INTERVAL_MS = 3_600_000
const AUTH_REQUIRED_RETRY_PREFIX = 'AUTH_REQUIRED:'

/** Has a change tried again later: first after seconds, in the end every hour. */
export async function postpone(
  { db, logger, time }: Pick<FlushRun, 'db' | 'logger' | 'time'>,
  op: OutboxOp,
  { message, retryReason, retryAt, retryPayload, park = false }: Extract<SendOutcome, { kind: 'transient' }>,
) {
  const attempts = op.attempts + 1
  logger.warn('outbox.transient', { opId: op.id, op: op.op, attempts, message })
  if (park) await settleOutboxIntent(db, op)
  const now = time.now()
  const delayMs = attempts < MAX_ATTEMPTS_BEFORE_PARK ? backoffMs(attempts) : PARK_INTERVAL_MS
  await db.query(
    `UPDATE _outbox SET attempts = $2, next_retry_at = $3, last_error = $4, last_error_at = $5, updated_at = $5,
       status = $6, payload = coalesce($7, payload)
     WHERE id = $1`,
    [
      op.id,
      attempts,
      retryAt ?? (park ? op.nextRetryAt : now + delayMs),
      retryReason ? `${AUTH_REQUIRED_RETRY_PREFIX} ${message}` : message,
      now,
      park ? 'failed' : 'pending',
      retryPayload === undefined ? null : JSON.stringify(retryPayload),
    ],
  )
}

/** Makes changes due that wait for a session. Returns whether there were any. */
export async function resumeAuthBlockedOutbox(
  db: Pick<SqlRunner, 'query'>,
  workspaceId: string,
  now = Date.now(),
): Promise<boolean> {
  const { rows } = await db.query(
    `UPDATE _outbox SET next_retry_at = 0, updated_at = $2
     WHERE workspace_id = $1 AND status <> 'failed' AND next_retry_at > $2 AND starts_with(last_error, $3)
     RETURNING id`,
    [workspaceId, now, AUTH_REQUIRED_RETRY_PREFIX],
  )
  return rows.length > 0
}
