import type { LocalDbTransaction } from '../../engine/local-db.ts'
import { applyRows } from '../rows/apply-rows.ts'
import type { RowChange } from '../rows/row-change.ts'
import { filterSnapshotChanges } from '../rows/snapshot-barriers.ts'
import { contractOf } from '../slices/contract-of.ts'
import { rowIdentity } from '../slices/row-identity.ts'
import { readBarriers, savePosition, type StreamPosition } from './progress.ts'
import type { TableTarget } from './table-target.ts'

/** Writes what has changed, and that the mirror has followed the table up to there. `lsn`: as `savePosition` has it. */
export async function saveChanges(
  transaction: LocalDbTransaction,
  { table, key, scope, afterApply }: TableTarget,
  changes: readonly RowChange[],
  position: StreamPosition,
  lsn: string,
): Promise<{ isWritten: boolean; hasBarriers: boolean }> {
  if (!position.handle || !/^\d+_(\d+|inf)$/.test(position.offset) || !/^\d+$/.test(lsn)) {
    throw new Error('Missing committed stream position')
  }
  let isWritten = false
  if (changes.length > 0) {
    const news = await filterSnapshotChanges(transaction, table, changes, await readBarriers(transaction, key))
    isWritten = await applyRows(transaction, table, news, scope)
    const ids = new Set(news.map(({ value }) => rowIdentity(table, value[contractOf(table).keyColumn])))
    if (ids.size > 0) await afterApply(transaction, table, [...ids])
  }
  return { isWritten, hasBarriers: await savePosition(transaction, key, position, lsn) }
}
