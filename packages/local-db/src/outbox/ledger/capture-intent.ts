import type { AccountScope } from '../../engine/admission/account-scope.ts'
import type { SqlRunner } from '../../engine/sql-runner.ts'
import { tableKey } from '../../replication/table-key.ts'
import type { AffectedRow } from '../operations/operation.ts'

/** Whose a change is, and which rows it touches. */
export interface OutboxIntent extends AccountScope {
  targets: readonly AffectedRow[]
}

/** The part of a WITH that notes the intent of the `_outbox` row `queued`, and protects its rows. It takes $1 to $5. */
export const CAPTURE_SQL = `
  submission AS (
    INSERT INTO _outbox_submissions (operation_id, idempotency_key, user_id, workspace_id, family, submitted_payload,
      affected_rows, created_at, transport_key, transport_payload, transport_targets)
    SELECT id, idempotency_key, $1, $2, op, payload, $3::jsonb, created_at, idempotency_key, payload, $3::jsonb FROM queued
  ), protection AS (
    INSERT INTO _sync_protected_rows SELECT table_name, row_id, queued.id
    FROM queued, unnest($4::text[], $5::text[]) AS touched (table_name, row_id) ON CONFLICT DO NOTHING
  )`

export const captureParams = ({ userId, workspaceId, targets }: OutboxIntent) => [
  userId,
  workspaceId,
  JSON.stringify(targets),
  targets.map(({ table }) => tableKey(workspaceId, table)),
  targets.map(({ id }) => id),
]

/** For a change that is in the queue already. */
export async function captureOutboxIntent(transaction: Pick<SqlRunner, 'query'>, opId: string, intent: OutboxIntent) {
  await transaction.query(`WITH queued AS (SELECT * FROM _outbox WHERE id = $6), ${CAPTURE_SQL} SELECT`, [
    ...captureParams(intent),
    opId,
  ])
}
