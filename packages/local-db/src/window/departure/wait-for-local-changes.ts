import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import { findNextChange, WAITING_CHANGES_SQL, type WaitingChange } from '../../outbox/queue/next-change.ts'
import { MAX_ATTEMPTS_BEFORE_PARK } from '../../outbox/queue/outbox-op.ts'
import type { AdmittedDb } from '../../replication/admitted-db.ts'

const TIMEOUT_MS = 10_000

const WAITING_SQL = `SELECT coalesce(json_agg(change), '[]') AS waiting FROM (${WAITING_CHANGES_SQL}) AS change`

/**
 * Waits until the server has the user's changes, and returns whether the user can leave. A lapsed lease, a change that the
 * server has failed at for long, or a draft that it doesn't take in time keeps nobody from leaving: the store stays then.
 */
export async function waitForLocalChanges(
  db: AdmittedDb,
  { timeoutMs = TIMEOUT_MS, time = systemTime }: { timeoutMs?: number; time?: Time } = {},
): Promise<boolean> {
  let settle!: (canLeave: boolean) => void
  const outcome = new Promise<boolean>(resolve => {
    settle = resolve
  })
  let waiting: readonly WaitingChange[] | undefined
  const isAwaited = ({ attempts }: WaitingChange) => attempts < MAX_ATTEMPTS_BEFORE_PARK
  const isAwaitedAndNoDraft = (change: WaitingChange) => isAwaited(change) && change.op !== 'mail.draftSave'
  const timer = time.after(timeoutMs, () => {
    const canLeave = waiting !== undefined && !findNextChange(waiting, isAwaitedAndNoDraft)
    settle(canLeave)
  })
  const fail = () => settle(db.admission.accessState === 'locked')
  const watching = db.live.query<{ waiting: WaitingChange[] }>(
    WAITING_SQL,
    [db.admission.admission.workspaceId],
    // A lapse delivers no row at all, which says nothing.
    ([answer]) => {
      if (!answer) return
      waiting = answer.waiting
      if (!findNextChange(waiting, isAwaited)) settle(true)
    },
    fail,
  )
  watching.catch(fail)
  const canLeave = await outcome
  timer.cancel()
  void watching.then(({ unsubscribe }) => unsubscribe()).catch(() => {})
  return canLeave
}
