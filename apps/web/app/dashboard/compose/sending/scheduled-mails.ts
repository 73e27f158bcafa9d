import { DAY_MS, sleep, type Time } from '@zenqo/contracts/time.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { holdLock } from '@zenqo/local-db/engine/worker/hold-lock.ts'
import { createDraftStorage } from '../core/draft-storage.ts'
import { readOutcome } from './follow-delivery.ts'

const CHECK_INTERVAL_MS = 60_000
/** One whose outcome can't be found out by then is given up. */
const GIVE_UP_MS = 7 * DAY_MS

const storage = createDraftStorage('scheduled-mails')

interface ScheduledMail {
  scheduledEmailId: string
  dueAt: number
}

/** Notes a mail that the server sends later, so that the user hears of it should that fail. */
export const noteScheduled = (scope: AccountScope, draftId: string, mail: ScheduledMail) =>
  storage.keep(scope, draftId, mail)

/** Reports the mails that the server could not send when they were due, be it while no page was open. */
export async function followScheduledMails(
  scope: AccountScope,
  onFailed: (draftId: string, failure: string) => void,
  time: Time,
  signal: AbortSignal,
): Promise<void> {
  // One window does it for all.
  const release = await holdLock(`${storage.keyOf(scope)}.follow`, signal)
  try {
    for (;;) {
      for (const [draftId, entry] of Object.entries(storage.readAll(scope))) {
        const { scheduledEmailId, dueAt } = entry as ScheduledMail
        const lateMs = time.now() - dueAt
        const outcome = lateMs < 0 ? null : await readOutcome(scheduledEmailId)
        signal.throwIfAborted()
        if (outcome || lateMs > GIVE_UP_MS) storage.remove(scope, draftId)
        if (outcome?.failure) onFailed(draftId, outcome.failure)
      }
      await sleep(time, CHECK_INTERVAL_MS, signal)
    }
  } finally {
    release()
  }
}
