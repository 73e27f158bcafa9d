import type { AccountScope } from '../../engine/admission/account-scope.ts'
import type { SqlRunner } from '../../engine/sql-runner.ts'
import { protectRows } from '../../replication/rows/protect-rows.ts'
import type { AffectedRow } from '../operations/operation.ts'
import type { OutboxOp } from '../queue/outbox-op.ts'

/** Notes of a queued change whose it is and which rows it touches, in the transaction that makes it. */
export async function captureOutboxIntent(
  transaction: Pick<SqlRunner, 'query'>,
  { id }: Pick<OutboxOp, 'id'>,
  scope: AccountScope,
  targets: readonly AffectedRow[],
) {
  await transaction.query(
    `INSERT INTO _outbox_submissions (operation_id, idempotency_key, user_id, workspace_id, family, submitted_payload,
       affected_rows, created_at, transport_key, transport_payload, transport_targets)
     SELECT id, idempotency_key, $2, $3, op, payload, $4, created_at, idempotency_key, payload, $4
     FROM _outbox WHERE id = $1`,
    [id, scope.userId, scope.workspaceId, JSON.stringify(targets)],
  )
  if (targets.length > 0) await protectRows(transaction, targets, id, scope)
}
