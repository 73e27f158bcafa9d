import type { AdmittedDb } from '../../replication/admitted-db.ts'
import { settleOutboxIntent } from '../ledger/settle-intent.ts'
import type { OutboxOp } from './outbox-op.ts'

/** The change that comes next to a row of $1's. */
const NEXT_OP_SQL = `
  SELECT op FROM _outbox JOIN _sync_protected_rows AS next ON next.operation_id = id
  WHERE id > $1 AND (table_name, row_id) IN (SELECT table_name, row_id FROM _sync_protected_rows WHERE operation_id = $1)
  ORDER BY id LIMIT 1`

/**
 * SQL: whether an `_outbox` row saves a draft that no earlier change is about. It goes first while a Send waits for it, but not
 * again once it has failed: a mail with a large picture would keep the others from being sent.
 */
export const IS_FREE_DRAFT_SQL = `(op = 'mail.draftSave' AND attempts = 0 AND NOT EXISTS (
  SELECT FROM _sync_protected_rows AS own JOIN _sync_protected_rows AS earlier USING (table_name, row_id)
  WHERE own.operation_id = _outbox.id AND earlier.operation_id < _outbox.id
))`

/**
 * Each pause in a mail with a large picture saves it as a whole, and its Send would wait until all copies had gone out.
 * Returns whether the next save makes this one needless, so that it is gone.
 */
export async function dropReplacedSave(db: AdmittedDb, op: OutboxOp): Promise<boolean> {
  // One that was tried may still be under way, and would arrive after the next. Only its key keeps it from that.
  if (op.op !== 'mail.draftSave' || op.status === 'syncing' || op.attempts > 0) return false
  return db.replayableTransaction(async transaction => {
    const { rows } = await transaction.query(
      `DELETE FROM _outbox WHERE id = $1 AND (${NEXT_OP_SQL}) = 'mail.draftSave' RETURNING id`,
      [op.id],
    )
    if (rows.length > 0) await settleOutboxIntent(transaction, op)
    else await transaction.query(`UPDATE _outbox SET status = 'syncing' WHERE id = $1`, [op.id])
    return rows.length > 0
  })
}
