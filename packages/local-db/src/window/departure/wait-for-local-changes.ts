import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import type { AdmittedDb } from '../../replication/admitted-db.ts'

const TIMEOUT_MS = 10_000

/** Feedback can be parked for days, and a failed change is never sent by itself. */
const PENDING_SQL = `
  SELECT EXISTS (
    SELECT FROM _outbox
    WHERE workspace_id = $1 AND status IN ('pending', 'syncing') AND op <> 'support.feedback'
  ) AS pending`

/**
 * Waits until the server has the user's changes, and returns whether it has. While the lease has lapsed nothing can be
 * sent: that keeps nobody from leaving, since the store stays.
 */
export async function waitForLocalChanges(
  db: AdmittedDb,
  { timeoutMs = TIMEOUT_MS, time = systemTime }: { timeoutMs?: number; time?: Time } = {},
): Promise<boolean> {
  let settle!: (canLeave: boolean) => void
  const outcome = new Promise<boolean>(resolve => {
    settle = resolve
  })
  const timer = time.after(timeoutMs, () => settle(false))
  const fail = () => settle(db.admission.accessState === 'locked')
  const watching = db.live.query<{ pending: boolean }>(
    PENDING_SQL,
    [db.admission.admission.workspaceId],
    // A lapse delivers no row at all, which says nothing.
    ([answer]) => answer?.pending === false && settle(true),
    fail,
  )
  watching.catch(fail)
  const canLeave = await outcome
  timer.cancel()
  void watching.then(({ unsubscribe }) => unsubscribe()).catch(() => {})
  return canLeave
}
