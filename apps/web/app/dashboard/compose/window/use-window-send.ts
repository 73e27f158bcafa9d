import { useRef } from 'react'
import { restoreCompose, setComposePhase } from '../compose-sessions.ts'
import { dismissComposeToast, showSendingToast } from '../compose-toasts.ts'
import type { ComposeCore } from '../use-compose-core.ts'
import { UNDO_SEND_MS, useHeldSend } from '../use-held-send.ts'

/** Returns the function that sends. The window hides during the undo window, and returns unless the mail went out. */
export function useWindowSend(sessionId: string, core: ComposeCore): () => void {
  const toastId = useRef(0)
  const hide = () => setComposePhase(sessionId, 'holding')
  const restore = () => restoreCompose(sessionId)
  const held = useHeldSend(
    {
      prepare: core.prepareSend,
      dispatch: core.dispatchSend,
      cancel: core.cancelSend,
      onHold(onUndo) {
        hide()
        toastId.current = showSendingToast({ scheduled: !core.isLinkedIn && core.scheduledFor !== '', onUndo })
      },
      onRelease: () => dismissComposeToast(toastId.current),
      onUndo() {
        dismissComposeToast(toastId.current)
        restore()
      },
      onFailed: restore,
      onAdopt: hide,
      onEnd: outcome => (outcome === 'sent' ? void core.close() : restore()),
    },
    UNDO_SEND_MS,
    [`draft:${core.draftId}`],
  )
  return () => void (core.sendDisabled || held.start())
}
