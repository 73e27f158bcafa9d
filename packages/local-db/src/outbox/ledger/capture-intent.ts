import type { AccountScope } from '../../engine/admission/account-scope.ts'
import type { SqlRunner } from '../../engine/sql-runner.ts'
import { tableKey } from '../../replication/table-key.ts'
import type { AffectedRow } from '../operations/operation.ts'
import type { OutboxOp } from '../queue/outbox-op.ts'

/** Notes of a queued change whose it is, and protects the rows that it touches: in the transaction that makes it. */
export async function captureOutboxIntent(
  transaction: Pick<SqlRunner, 'query'>,
  { id }: Pick<OutboxOp, 'id'>,
  { userId, workspaceId }: AccountScope,
  targets: readonly AffectedRow[],
) {
  // One statement: each takes its way to the database's worker and back while the user waits.
  await transaction.query(
    `WITH submission AS (
       INSERT INTO _outbox_submissions (operation_id, idempotency_key, user_id, workspace_id, family, submitted_payload,
         affected_rows, created_at, transport_key, transport_payload, transport_targets)
       SELECT id, idempotency_key, $2, $3, op, payload, $4::jsonb, created_at, idempotency_key, payload, $4::jsonb
       FROM _outbox WHERE id = $1
     )
     INSERT INTO _sync_protected_rows SELECT table_name, row_id, $1
     FROM unnest($5::text[], $6::text[]) AS touched (table_name, row_id) ON CONFLICT DO NOTHING`,
    [
      id,
      userId,
      workspaceId,
      JSON.stringify(targets),
      targets.map(({ table }) => tableKey(workspaceId, table)),
      targets.map(row => row.id),
    ],
  )
}
