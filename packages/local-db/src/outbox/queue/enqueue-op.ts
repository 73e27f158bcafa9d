import { v7 as newOpId } from 'uuid'
import type { SqlRunner } from '../../engine/sql-runner.ts'
import { CAPTURE_SQL, captureParams, type OutboxIntent } from '../ledger/capture-intent.ts'
import { ORDERED_SQL, type OutboxOp } from './outbox-op.ts'

/** Puts a change at the end of the queue, with its intent, and returns it as it was queued. */
export async function enqueueOp(
  transaction: Pick<SqlRunner, 'query'>,
  op: OutboxOp,
  intent: OutboxIntent,
): Promise<OutboxOp> {
  // One statement: each takes its way to the database's worker and back while the user waits.
  const { rows } = await transaction.query<{ id: string }>(
    `WITH later AS (
       SELECT id FROM _outbox WHERE id > $6 AND workspace_id = $10 AND ${ORDERED_SQL} ORDER BY id DESC LIMIT 1
     ), queued AS (
       INSERT INTO _outbox (id, idempotency_key, op, payload, workspace_id, attempts, next_retry_at, status, created_at,
         updated_at)
       SELECT $6, $7, $8, $9, $10, $11, $12, $13, $14, $15 WHERE NOT EXISTS (SELECT FROM later) RETURNING *
     ), ${CAPTURE_SQL}
     SELECT id FROM later`,
    [
      ...captureParams(intent),
      op.id,
      op.idempotencyKey,
      op.op,
      JSON.stringify(op.payload),
      op.workspaceId,
      op.attempts,
      op.nextRetryAt,
      op.status,
      op.createdAt,
      op.updatedAt,
    ],
  )
  const [later] = rows
  if (!later) return op
  // The clock was set back since the last change.
  const id = newOpId({ msecs: parseInt(later.id.replaceAll('-', '').slice(0, 12), 16) + 1 })
  return enqueueOp(transaction, { ...op, id }, intent)
}
