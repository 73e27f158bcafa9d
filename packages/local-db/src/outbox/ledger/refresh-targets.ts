import type { Complete } from '../../replication/delivery/save-page.ts'
import { UnavailableShapeError } from '../../replication/delivery/request-shape.ts'
import type { ShapeDelivery } from '../../replication/delivery/shape-delivery.ts'
import type { AdmittedDb } from '../../replication/admitted-db.ts'
import type { Acquisition } from '../../replication/slices/acquisition.ts'
import { acquisitionReceipt } from '../../replication/slices/coverage.ts'
import { tableOfKey } from '../../replication/table-key.ts'
import { limits } from '../../schema/loading-policies.ts'
import { findOperation } from '../operations/catalogue.ts'
import type { Slice } from '../operations/operation.ts'
import type { OutboxOp } from '../queue/outbox-op.ts'
import type { Verdict } from '../sending/send-outcome.ts'
import { recordOutboxDisposition } from './settle-intent.ts'

/**
 * Has the mirror hold what the server made of the change. Until the first of its rows is there, the change stays laid over
 * all that arrives, so that it never seems to be undone.
 */
export async function refreshOutboxTargets(
  db: AdmittedDb,
  delivery: Pick<ShapeDelivery, 'snapshot'>,
  op: OutboxOp,
  verdict: Verdict,
) {
  let record: Complete | undefined = transaction => recordOutboxDisposition(transaction, op, verdict)
  const targets = await readTargets(db, op)
  if (targets.length === 0) {
    await db.replayableTransaction(record)
    record = undefined
  }
  for (const slice of [...targets, ...(findOperation(op.op)?.related ?? [])]) {
    try {
      await readWhole(delivery, slice, record)
      record = undefined
    } catch (error) {
      // What the server doesn't offer isn't in the mirror either.
      if (!(error instanceof UnavailableShapeError)) throw error
    }
  }
}

async function readTargets(db: AdmittedDb, { id }: OutboxOp): Promise<Slice[]> {
  const { rows } = await db.query<{ table_name: string; ids: string[] }>(
    `SELECT table_name, array_agg(row_id) AS ids FROM (
       SELECT table_name, row_id, (row_number() OVER (PARTITION BY table_name) - 1) / ${limits.referenceIds} AS page
       FROM _sync_protected_rows WHERE operation_id = $1
     ) AS touched GROUP BY table_name, page`,
    [id],
  )
  return rows.map(({ table_name, ids }) => ({ table: tableOfKey(table_name), acquisition: { kind: 'ids', ids } }))
}

async function readWhole(
  delivery: Pick<ShapeDelivery, 'snapshot'>,
  { table, acquisition }: Slice,
  complete: Complete | undefined,
) {
  let page: Acquisition | null = acquisition
  while (page) {
    const rows = await delivery.snapshot(table, page, complete)
    const values = rows.map(({ value }) => value)
    page = acquisitionReceipt(table, page, values).next
  }
}
