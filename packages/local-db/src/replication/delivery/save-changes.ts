import type { LocalDbTransaction } from '../../engine/local-db.ts'
import type { RowChange } from '../rows/row-change.ts'
import { filterSnapshotChanges } from '../rows/snapshot-barriers.ts'
import { readBarriers, savePosition, type StreamPosition } from './progress.ts'
import { saveRows } from './save-rows.ts'
import type { TableTarget } from './table-target.ts'

/** A batch that has brought the mirror to where the server is. */
export interface CaughtUp {
  changes: readonly RowChange[]
  /** Behind the last of them. */
  position: StreamPosition
  /** How far the server's log was, as decimal text. */
  lsn: string
  /** Pages were read that the stream may still be behind. */
  hasBarriers: boolean
}

/** Writes what has changed, and that the mirror has followed the table up to there. */
export async function saveChanges(
  transaction: LocalDbTransaction,
  target: TableTarget,
  { changes, position, lsn, hasBarriers }: CaughtUp,
): Promise<{ isWritten: boolean; hasBarriers: boolean }> {
  const { table, key, afterApply } = target
  if (!position.handle || !/^\d+_(\d+|inf)$/.test(position.offset) || !/^\d+$/.test(lsn)) {
    throw new Error('Missing committed stream position')
  }
  const [oldest] = changes
  const barriers = hasBarriers && oldest ? await readBarriers(transaction, key, oldest.headers.lsn ?? '0') : []
  const news = await filterSnapshotChanges(transaction, table, changes, barriers)
  const written = await saveRows(transaction, target, news)
  if (written.length > 0) await afterApply(transaction, table, written)
  return { isWritten: written.length > 0, hasBarriers: await savePosition(transaction, key, position, lsn) }
}
