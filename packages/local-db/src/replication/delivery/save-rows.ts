import type { LocalDbTransaction } from '../../engine/local-db.ts'
import { applyRows } from '../rows/apply-rows.ts'
import type { RowChange } from '../rows/row-change.ts'
import { noteRefusedRows } from './progress.ts'
import type { TableTarget } from './table-target.ts'

/** Writes what the mirror can take of the changes, and notes the rest. Returns the keys of the rows that this changed. */
export async function saveRows(
  transaction: LocalDbTransaction,
  { table, key, scope, onLeftOut }: TableTarget,
  changes: readonly RowChange[],
): Promise<string[]> {
  const { written, leftOut } = await applyRows(transaction, table, changes, scope)
  const refused = leftOut.filter(({ isRefused }) => isRefused).map(({ id }) => id)
  if (refused.length > 0) await noteRefusedRows(transaction, key, refused)
  if (leftOut.length > 0) onLeftOut(leftOut)
  return written
}
