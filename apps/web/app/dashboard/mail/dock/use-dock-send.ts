import { useEffect, useRef, useState } from 'react'
import { dismissComposeToast, showNotSentToast, showSendingToast } from '../../compose/notices/compose-toasts.ts'
import type { ComposeCore } from '../../compose/core/use-compose-core.ts'
import { type SendOutcome, UNDO_SEND_MS, useHeldSend } from '../../compose/sending/use-held-send.ts'
import { isTypingTarget } from '../../shell-signals/typing-target.ts'
import type { PendingReply } from './handoff-state.ts'
import type { DockLayout } from './use-dock-layout.ts'

/** A send that is held for undo while the thread shows the reply as pending. A dock built meanwhile shows the hold too. */
export function useDockSend(
  core: ComposeCore,
  thread: string,
  layout: DockLayout,
  onPending: (reply: PendingReply | null) => void,
  /** Shows the reply again after the user has left its thread. */
  reopen: () => void,
) {
  const threadKey = `thread:${thread}`
  const [isHolding, setHolding] = useState(false)
  const toastId = useRef(0)
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => void (isShown.current = false)
  }, [])

  function endHold(outcome: SendOutcome) {
    dismissComposeToast(toastId.current)
    setHolding(false)
    if (outcome !== 'sent') onPending(null)
    if (outcome === 'undone') layout.focus('text')
    if (outcome === 'failed') layout.expand(false)
  }
  /**
   * The footer has the reason, but the bar has no place for it, and the user may have left the thread, or be writing another
   * mail in a window over it.
   */
  function reportFailure() {
    layout.expand(false)
    if (isShown.current && !document.activeElement?.closest('[data-compose-layout]')) return
    function showReply() {
      layout.focus('text')
      if (!isShown.current) reopen()
    }
    toastId.current = showNotSentToast(showReply, undefined, core)
  }
  const held = useHeldSend(
    {
      async prepare() {
        const isReady = await core.prepareSend()
        if (!isReady) {
          reportFailure()
          // The user may be writing another mail by now, and the next words would go into this one.
          if (!isTypingTarget(document.activeElement)) layout.focus('text')
        }
        return isReady
      },
      dispatch: core.dispatchSend,
      cancel: core.cancelSend,
      onHold(undo) {
        const scheduled = core.scheduledFor !== ''
        setHolding(true)
        toastId.current = showSendingToast({ scheduled, onUndo: undo })
        if (!scheduled) onPending({ id: core.draftId, text: core.proseText.trim() })
      },
      onRelease: () => dismissComposeToast(toastId.current),
      onUndo() {
        endHold('undone')
        if (!isShown.current) reopen()
      },
      onFailed() {
        endHold('failed')
        reportFailure()
        // The thread's heading has had the focus since Send, unless the user has gone on.
        const isWaiting = isShown.current && document.activeElement?.matches('h1')
        if (isWaiting && layout.shape !== 'bar') layout.focus('text')
      },
      onAdopt: () => setHolding(true),
      onEnd: endHold,
    },
    UNDO_SEND_MS,
    [threadKey, `draft:${core.draftId}`],
  )
  /** Lets the thread's next dock begin, also while another one holds a send. */
  const free = () => held.free(threadKey)
  return {
    isHolding,
    free,
    start() {
      dismissComposeToast(toastId.current)
      // The hold of another dock would block this one.
      free()
      void held.start()
    },
  }
}
