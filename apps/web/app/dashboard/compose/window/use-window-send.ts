import { systemTime } from '@zenqo/contracts/time.ts'
import { useEffect, useLayoutEffect, useRef } from 'react'
import {
  type ComposeSession,
  composeSessions,
  minimizeCompose,
  openStoredDraft,
  restoreCompose,
  setComposePhase,
} from '../compose-sessions.ts'
import {
  dismissComposeToast,
  showNotSentToast,
  showSendingToast,
  showStillSavingToast,
} from '../notices/compose-toasts.ts'
import { isWritingElsewhere } from '../type-ahead.ts'
import type { ComposeCore } from '../core/use-compose-core.ts'
import { UNDO_SEND_MS, useHeldSend } from '../sending/use-held-send.ts'

const SLOW_PREPARATION_MS = 2000

/** Whether a window that opened by itself would hide what the user is writing, or take the next keys. */
const wouldInterrupt = () => isWritingElsewhere() || composeSessions().some(({ phase }) => phase === 'open')

/** Returns the function that sends. The window hides while the mail is on its way, and returns unless it went out. */
export function useWindowSend({ id, phase }: ComposeSession, core: ComposeCore): () => void {
  const toastId = useRef(0)
  /** The user has gone on to something else since Send, and the window would take the next keys. */
  const hasGoneOn = useRef(false)
  const dismissToast = () => dismissComposeToast(toastId.current)
  const hide = () => setComposePhase(id, 'holding')
  const restore = () => restoreCompose(id)
  // The window must be hidden before the next key, which is no part of the mail and can already begin another one.
  useLayoutEffect(() => {
    if (core.sending) setComposePhase(id, 'holding')
  }, [id, core.sending])

  function handleFailure() {
    // It never hid: there is something to correct.
    if (composeSessions().some(session => session.id === id && session.phase === 'open')) return
    if (!hasGoneOn.current && !wouldInterrupt()) return restore()
    minimizeCompose(id)
    toastId.current = showNotSentToast(
      () => openStoredDraft(core.draftId),
      core.isLinkedIn ? 'Your message may not have been sent.' : undefined,
      core.isLinkedIn ? undefined : core,
    )
  }
  const held = useHeldSend(
    {
      async prepare() {
        const notice = systemTime.after(SLOW_PREPARATION_MS, () => {
          toastId.current = showStillSavingToast()
        })
        const isReady = await core.prepareSend()
        notice.cancel()
        dismissToast()
        if (!isReady) handleFailure()
        return isReady
      },
      dispatch: core.dispatchSend,
      cancel: core.cancelSend,
      onHold(onUndo) {
        toastId.current = showSendingToast({ scheduled: !core.isLinkedIn && core.scheduledFor !== '', onUndo })
      },
      onRelease: dismissToast,
      onUndo() {
        dismissToast()
        restore()
      },
      onFailed: handleFailure,
      onAdopt: hide,
      onEnd: outcome => (outcome === 'sent' ? void core.close() : restore()),
    },
    UNDO_SEND_MS,
    [`draft:${core.draftId}`],
  )
  // A mail that was not sent can also be opened by its pill. Until it is, the toast stays: the pill may have to make way
  // for others, and then nothing else shows the mail.
  useEffect(() => {
    if (phase === 'open') dismissComposeToast(toastId.current)
  }, [phase])
  return () => {
    if (core.sendDisabled) return void core.explainInactiveSend()
    hasGoneOn.current = false
    for (const type of ['keydown', 'pointerdown'])
      window.addEventListener(type, () => (hasGoneOn.current = true), { capture: true, once: true })
    void held.start()
  }
}
