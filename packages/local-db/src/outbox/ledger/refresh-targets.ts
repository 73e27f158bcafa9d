import type { AdmittedDb } from '../../replication/admitted-db.ts'
import { markCoverageStale } from '../../replication/delivery/progress.ts'
import { UnavailableShapeError } from '../../replication/delivery/request-shape.ts'
import { RefusedSliceError } from '../../replication/delivery/table-stream.ts'
import type { Complete } from '../../replication/delivery/save-page.ts'
import type { ShapeDelivery } from '../../replication/delivery/shape-delivery.ts'
import type { Acquisition } from '../../replication/slices/acquisition.ts'
import { acquisitionReceipt } from '../../replication/slices/coverage.ts'
import { protectRows } from '../../replication/rows/protect-rows.ts'
import { tableKey, tableOfKey } from '../../replication/table-key.ts'
import { limits } from '../../schema/loading-policies.ts'
import { GROUP_OPERATIONS } from '../groups/group-command.ts'
import { groupRelated } from '../groups/related-slices.ts'
import { followResolvedGroup } from '../groups/resolved-group.ts'
import { findOperation } from '../operations/catalogue.ts'
import type { Slice } from '../operations/operation.ts'
import type { OutboxOp } from '../queue/outbox-op.ts'
import type { Verdict } from '../sending/send-outcome.ts'
import { recordOutboxDisposition } from './settle-intent.ts'

type Refresher = Pick<ShapeDelivery, 'snapshot' | 'refreshStale'>

/**
 * Reads again the rows that a change has touched, as the server has them now. Until the first of them are there, the
 * change is still made again over all rows that arrive, so that it never seems to be undone.
 */
export async function refreshOutboxTargets(db: AdmittedDb, delivery: Refresher, op: OutboxOp, verdict: Verdict) {
  const { rows: related, slices } = GROUP_OPERATIONS.includes(op.op)
    ? groupRelated(op, verdict)
    : { rows: [], slices: findOperation(op.op)?.related ?? [] }
  if (related.length > 0) {
    await db.replayableTransaction(async transaction => {
      await protectRows(transaction, related, op.id, db.admission.admission)
      if (verdict.recovery) await followResolvedGroup(transaction, op, verdict.recovery)
    })
  }
  // More rows can be protected meanwhile: made again over what arrives, the change may reach others.
  for (let rows = await readProtected(db, op); rows; rows = await readProtected(db, op)) {
    const { table_name: key, ids } = rows
    const slice: Slice = { table: tableOfKey(key), acquisition: { kind: 'ids', ids } }
    await readWhole(db, delivery, slice, async transaction => {
      await recordOutboxDisposition(transaction, op, verdict)
      await transaction.query(
        'DELETE FROM _sync_protected_rows WHERE operation_id = $1 AND table_name = $2 AND row_id = ANY ($3)',
        [op.id, key, ids],
      )
    })
  }
  if (slices.length === 0) return
  await db.replayableTransaction(transaction => recordOutboxDisposition(transaction, op, verdict))
  for (const slice of slices) await readWhole(db, delivery, slice)
}

/** Some of the rows that the change touches, of one table. */
async function readProtected(db: AdmittedDb, { id }: OutboxOp) {
  const { rows } = await db.query<{ table_name: string; ids: string[] }>(
    `SELECT table_name, array_agg(row_id) AS ids FROM (
       SELECT table_name, row_id FROM _sync_protected_rows WHERE operation_id = $1 AND table_name = (
         SELECT min(table_name) FROM _sync_protected_rows WHERE operation_id = $1
       ) LIMIT ${limits.referenceIds}
     ) AS touched GROUP BY table_name`,
    [id],
  )
  return rows[0]
}

async function readWhole(
  db: AdmittedDb,
  delivery: Refresher,
  { table, acquisition }: Slice,
  complete: Complete = async () => {},
) {
  try {
    for (let page: Acquisition | null = acquisition; page;) {
      const rows = await delivery.snapshot(table, page, complete)
      const values = rows.map(({ value }) => value)
      page = acquisitionReceipt(table, page, values).next
    }
  } catch (error) {
    if (!(error instanceof UnavailableShapeError || error instanceof RefusedSliceError)) throw error
    // Rows that the server won't return must not hold up the queue. A refused change disappears from them once all
    // slices of the table have been read again.
    await db.replayableTransaction(async transaction => {
      await markCoverageStale(transaction, tableKey(db.admission.admission.workspaceId, table))
      await complete(transaction)
    })
    delivery.refreshStale(table)
  }
}
