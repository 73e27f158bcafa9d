import { sleep, type Stop, type Time } from '@zenqo/contracts/time.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { holdLock } from '@zenqo/local-db/engine/worker/hold-lock.ts'
import { createDraftStorage } from './draft-storage.ts'

/** For what a page sent as it was left, and the server is still taking. */
const LATE_SEND_MS = 5000

const storage = createDraftStorage('held-sends')
const lockOf = (draftId: string) => `zenqo-held-send:${draftId}`

/** Notes a mail that is about to be sent, or that was reported as not sent. Returns what to call when that is settled. */
export function noteSend(scope: AccountScope, draftId: string, isScheduled: boolean): Stop {
  const noteId = crypto.randomUUID()
  storage.keep(scope, draftId, { isScheduled, noteId })
  // Tells other windows that this one will know the outcome. Without it, they would only look too early.
  const lock = holdLock(lockOf(draftId)).catch(() => null)
  return () => {
    // The mail may be on its way again, with a newer note.
    const note = storage.readAll(scope)[draftId] as { noteId?: string } | undefined
    if (note?.noteId === noteId) storage.remove(scope, draftId)
    void lock.then(release => release?.())
  }
}

interface UnsentMail {
  draftId: string
  isScheduled: boolean
}

/** Finds the mails whose page ended before their outcome was known, and reports those that are still drafts. */
export async function findUnsentMails(
  scope: AccountScope,
  isStillDraft: (draftId: string) => Promise<boolean>,
  onFound: (mail: UnsentMail) => void,
  time: Time,
  signal: AbortSignal,
): Promise<void> {
  async function check(draftId: string) {
    const release = await holdLock(lockOf(draftId), signal)
    try {
      const isNoted = () => draftId in storage.readAll(scope)
      if (isNoted()) await sleep(time, LATE_SEND_MS)
      if (!isNoted() || signal.aborted) return
      const { isScheduled } = storage.readAll(scope)[draftId] as UnsentMail
      const isUnsent = await isStillDraft(draftId)
      storage.remove(scope, draftId)
      if (isUnsent) onFound({ draftId, isScheduled })
    } finally {
      release()
    }
  }
  await Promise.all(Object.keys(storage.readAll(scope)).map(check))
}
