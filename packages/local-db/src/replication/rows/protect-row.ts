import type { AccountScope } from '../../engine/admission/account-scope.ts'
import type { SqlRunner } from '../../engine/sql-runner.ts'
import { rowIdentity } from '../slices/row-identity.ts'
import { tableKey } from '../table-key.ts'

/** Notes that an unsent change of the user's has touched the row: what is delivered must not undo it. */
export async function protectRow(
  transaction: SqlRunner,
  table: string,
  rowId: string,
  operationId: string,
  { workspaceId }: AccountScope,
) {
  rowIdentity(table, rowId)
  if (operationId.length < 1 || operationId.length > 255) throw new Error('Invalid protected operation')
  await transaction.query('INSERT INTO _sync_protected_rows VALUES ($1, $2, $3) ON CONFLICT DO NOTHING', [
    tableKey(workspaceId, table),
    rowId,
    operationId,
  ])
}
