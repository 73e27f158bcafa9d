import { followResolvedGroup } from '../groups/resolved-group.ts'
import { settleOutboxIntent } from '../ledger/settle-intent.ts'
import type { OutboxOp } from '../queue/outbox-op.ts'
import { replayPendingIntents } from '../replay/replay-pending.ts'
import { forgetFormerSaves, recordConflict } from './conflict-log.ts'
import type { FlushRun } from './flush-run.ts'
import { forgetStandingTexts } from './keep-replaced-text.ts'
import type { Verdict } from './send-outcome.ts'

/** Takes a change off the queue, and keeps it for the user if the server has refused it. */
export async function settleChange(
  { db, logger, time }: Pick<FlushRun, 'db' | 'logger' | 'time'>,
  op: OutboxOp,
  verdict: Verdict,
) {
  // If a crash undoes this, the change is sent again, and the server returns the same verdict.
  await db.replayableTransaction(async transaction => {
    // Done before the rows were read again, and once more for changes that the user has made since.
    if (verdict.recovery) await followResolvedGroup(transaction, op, verdict.recovery)
    if (verdict.kind === 'rejected') await recordConflict(transaction, op, verdict, time.now())
    if (verdict.kind === 'success' && verdict.receipt !== undefined) {
      await transaction.query(
        `UPDATE _outbox SET status = 'synced', payload = $2, last_error = NULL, updated_at = $3 WHERE id = $1`,
        [op.id, JSON.stringify(verdict.receipt), time.now()],
      )
    } else await transaction.query('DELETE FROM _outbox WHERE id = $1', [op.id])
    await settleOutboxIntent(transaction, op)
    await forgetStandingTexts(transaction, op, verdict)
    await forgetFormerSaves(transaction, op)
    // The rows of members added since then still name the old group, and would show nowhere until they settle.
    if (verdict.recovery?.resolvedGroupId) {
      const scope = { ...db.admission.admission, logger }
      await replayPendingIntents(transaction, { table: 'contact_lists', ids: [] }, scope)
    }
  })
  if (verdict.kind === 'rejected') {
    logger.warn('outbox.rejected', { opId: op.id, op: op.op, code: verdict.code, message: verdict.message })
  }
}
