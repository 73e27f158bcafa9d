import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { type RowOperation, rowIsAuthorized } from '@zenqo/local-db/replication/slices/account-rows.ts'
import type { RowTexts } from '../database/captured-changes.ts'
import type { LoggedChange } from '../database/change-log.ts'

/** A row's change, as it travels. */
export const rowMessage = (table: string, operation: RowOperation, value: RowTexts, headers: object = {}) => ({
  key: `"public"."${table}"/"${value['id']}"`,
  value,
  headers: { operation, relation: ['public', table], ...headers },
})

/** What the change is to the account: a row that was or becomes another user's comes or goes. Null: nothing. */
export function changeMessage(
  { table, id, number, before, after }: LoggedChange,
  columns: readonly string[],
  scope: AccountScope,
) {
  const wasVisible = before !== null && rowIsAuthorized(table, before, scope)
  const isVisible = after !== null && rowIsAuthorized(table, after, scope)
  const headers = { lsn: String(number), txids: [number] }
  if (!isVisible) return wasVisible ? rowMessage(table, 'delete', { id }, headers) : null
  const row = Object.fromEntries(columns.map(name => [name, after[name] ?? null]))
  return rowMessage(table, wasVisible ? 'update' : 'insert', row, headers)
}
