import type { AccountScope } from '../../engine/admission/account-scope.ts'
import type { SqlRunner } from '../../engine/sql-runner.ts'
import { tableKey } from '../table-key.ts'

/**
 * Notes that an unsent change of the user's has touched the rows: what is delivered must not undo it. `id`: as
 * `rowIdentity` has it.
 */
export async function protectRows(
  transaction: Pick<SqlRunner, 'query'>,
  rows: readonly { table: string; id: string }[],
  operationId: string,
  { workspaceId }: AccountScope,
) {
  if (operationId.length < 1 || operationId.length > 255) throw new Error('Invalid protected operation')
  await transaction.query(
    `INSERT INTO _sync_protected_rows SELECT table_name, row_id, $3
     FROM unnest($1::text[], $2::text[]) AS touched (table_name, row_id) ON CONFLICT DO NOTHING`,
    [rows.map(({ table }) => tableKey(workspaceId, table)), rows.map(({ id }) => id), operationId],
  )
}
