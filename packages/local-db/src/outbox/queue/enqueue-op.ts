import { v7 as newOpId } from 'uuid'
import type { SqlRunner } from '../../engine/sql-runner.ts'
import { ORDERED_SQL, type OutboxOp } from './outbox-op.ts'

/** Puts a change at the end of the queue, and answers how it stands there. */
export async function enqueueOp(transaction: Pick<SqlRunner, 'query'>, op: OutboxOp): Promise<OutboxOp> {
  const { rows } = await transaction.query<{ last: string | null }>(
    `INSERT INTO _outbox (id, idempotency_key, op, payload, workspace_id, attempts, next_retry_at, last_error,
       last_error_at, status, log_id, created_at, updated_at)
     VALUES ($1, $2, $3, $4, $5, $6, $7, $8, $9, $10, $11, $12, $13)
     RETURNING (SELECT max(queued.id) FROM _outbox AS queued WHERE queued.workspace_id = $5 AND ${ORDERED_SQL}) AS last`,
    [
      op.id,
      op.idempotencyKey,
      op.op,
      JSON.stringify(op.payload),
      op.workspaceId,
      op.attempts,
      op.nextRetryAt,
      op.lastError,
      op.lastErrorAt,
      op.status,
      op.logId,
      op.createdAt,
      op.updatedAt,
    ],
  )
  const last = rows[0]?.last
  if (!last || last < op.id) return op
  // The clock was set back since the last change.
  const id = newOpId({ msecs: parseInt(last.replaceAll('-', '').slice(0, 12), 16) + 1 })
  await transaction.query('UPDATE _outbox SET id = $2 WHERE id = $1', [op.id, id])
  return { ...op, id }
}
