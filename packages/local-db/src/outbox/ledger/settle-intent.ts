import type { SqlRunner } from '../../engine/sql-runner.ts'
import type { OutboxOp } from '../queue/outbox-op.ts'
import type { Verdict } from '../sending/send-outcome.ts'

type Transaction = Pick<SqlRunner, 'query'>

/** From now on the change isn't made again over what is delivered: that knows what became of it. */
export async function recordOutboxDisposition(transaction: Transaction, { id }: OutboxOp, verdict: Verdict) {
  const isAccepted = verdict.kind === 'success'
  const outcome = isAccepted
    ? { kind: 'database_accepted', result: verdict.data }
    : { kind: 'rejected', result: verdict }
  await transaction.query('UPDATE _outbox_submissions SET accepted = $2, outcome = $3 WHERE operation_id = $1', [
    id,
    isAccepted,
    JSON.stringify(outcome),
  ])
}

/** Nothing reminds of the change any more. */
export async function settleOutboxIntent(transaction: Transaction, { id }: OutboxOp) {
  await transaction.query('DELETE FROM _sync_protected_rows WHERE operation_id = $1', [id])
  await transaction.query('DELETE FROM _outbox_submissions WHERE operation_id = $1', [id])
}
