import { useEffect, useRef } from 'react'
import { isTypingTarget } from '../../shell-signals/typing-target.ts'
import {
  type ComposeSession,
  composeSessions,
  minimizeCompose,
  restoreCompose,
  setComposePhase,
} from '../compose-sessions.ts'
import { dismissComposeToast, showNotSentToast, showSendingToast } from '../compose-toasts.ts'
import type { ComposeCore } from '../use-compose-core.ts'
import { UNDO_SEND_MS, useHeldSend } from '../use-held-send.ts'

/** Whether a window that opened by itself would hide what the user is writing, or take the next keys. */
function isWritingElsewhere(): boolean {
  const field = document.activeElement
  const hasText = Boolean(field && ('value' in field ? field.value : field.textContent))
  return (hasText && isTypingTarget(field)) || composeSessions().some(({ phase }) => phase === 'open')
}

/** Returns the function that sends. The window hides during the undo window, and returns unless the mail went out. */
export function useWindowSend({ id, phase }: ComposeSession, core: ComposeCore): () => void {
  const toastId = useRef(0)
  const dismissToast = () => dismissComposeToast(toastId.current)
  const hide = () => setComposePhase(id, 'holding')
  const restore = () => restoreCompose(id)
  const held = useHeldSend(
    {
      prepare: core.prepareSend,
      dispatch: core.dispatchSend,
      cancel: core.cancelSend,
      onHold(onUndo) {
        hide()
        toastId.current = showSendingToast({ scheduled: !core.isLinkedIn && core.scheduledFor !== '', onUndo })
      },
      onRelease: dismissToast,
      onUndo() {
        dismissToast()
        restore()
      },
      onFailed() {
        if (!isWritingElsewhere()) return restore()
        minimizeCompose(id)
        toastId.current = showNotSentToast(
          restore,
          core.isLinkedIn ? 'Your message may not have been sent.' : undefined,
          core.isLinkedIn ? undefined : core,
        )
      },
      onAdopt: hide,
      onEnd: outcome => (outcome === 'sent' ? void core.close() : restore()),
    },
    UNDO_SEND_MS,
    [`draft:${core.draftId}`],
  )
  // A mail that was not sent can also be opened or closed by its pill.
  useEffect(() => {
    if (phase === 'open' || phase === 'closing') dismissComposeToast(toastId.current)
  }, [phase])
  return () => void (core.sendDisabled || held.start())
}
