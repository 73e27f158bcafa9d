import { untilAborted } from '../../replication/until-aborted.ts'
import { refreshOutboxTargets } from '../ledger/refresh-targets.ts'
import type { OutboxOp } from '../queue/outbox-op.ts'
import { recordConflict } from './conflict-log.ts'
import { type FlushRun, untilDone, waitBriefly } from './flush-run.ts'
import type { Verdict } from './send-outcome.ts'
import { settleChange } from './settle-change.ts'

/** A change on which the server has decided, and whose rows are being read again. */
interface Settlement {
  opId: string
  over: Promise<void>
}

export interface Settlements {
  /**
   * Has the rows of a change read again, and then takes it off the queue. Resolves when the next change can be sent:
   * while the server doesn't return the rows, the queue goes on without them.
   */
  add(op: OutboxOp, verdict: Verdict): Promise<void>
  /** Resolves once none is left. */
  finished(): Promise<void>
}

export function createSettlements(run: FlushRun): Settlements {
  const { db, delivery, time, signal } = run
  /** In the order of the verdicts. */
  const unfinished = new Set<Settlement>()

  async function add(op: OutboxOp, verdict: Verdict) {
    const earlier = [...unfinished]
    const over = untilDone(run, async () => {
      await untilRowsAreFree(op, earlier)
      await untilAborted(refreshOutboxTargets(db, delivery, op, verdict), signal)
      await settleChange(run, op, verdict)
    })
    const settlement = { opId: op.id, over }
    unfinished.add(settlement)
    void over.then(() => unfinished.delete(settlement))
    // The server has replaced the group. Later changes still name the old one until this is settled, so they wait.
    if (verdict.recovery?.resolvedGroupId) return over
    // The queue waits only once for a slow server: not again while an earlier change still lacks its rows.
    if (earlier.length === 0) await waitBriefly(run, over)
    const isSettled = !unfinished.has(settlement)
    if (!isSettled && !signal.aborted) await markSynced(op, verdict)
  }

  /** For the user, the change is saved, or refused. It stays in the queue until its rows are there. */
  async function markSynced(op: OutboxOp, verdict: Verdict) {
    await db.replayableTransaction(async transaction => {
      if (verdict.kind === 'rejected') await recordConflict(transaction, op, verdict, time.now())
      await transaction.query(`UPDATE _outbox SET status = 'synced' WHERE id = $1`, [op.id])
    })
  }

  /**
   * Waits until earlier changes of the same tables are settled. Until then, they are made again over all rows that
   * arrive, and would undo this change in rows that have it already.
   */
  async function untilRowsAreFree({ id }: OutboxOp, earlier: readonly Settlement[]) {
    if (earlier.length === 0) return
    const { rows } = await db.query<{ id: string }>(
      `SELECT DISTINCT operation_id AS id FROM _sync_protected_rows WHERE operation_id = ANY ($2)
         AND table_name IN (SELECT table_name FROM _sync_protected_rows WHERE operation_id = $1)`,
      [id, earlier.map(({ opId }) => opId)],
    )
    const ids = new Set(rows.map(row => row.id))
    await Promise.all(earlier.filter(({ opId }) => ids.has(opId)).map(({ over }) => over))
    signal.throwIfAborted()
  }

  return {
    add,
    async finished() {
      await Promise.all([...unfinished].map(({ over }) => over))
    },
  }
}

/**
 * Has the changes sent again that an earlier run had not settled, though the server has decided on them: it returns the
 * same verdict.
 */
export async function requeueUnsettled({ db }: FlushRun) {
  await db.query(
    `UPDATE _outbox SET status = 'pending'
     WHERE workspace_id = $1 AND status = 'synced' AND id IN (SELECT operation_id FROM _outbox_submissions)`,
    [db.admission.admission.workspaceId],
  )
}
