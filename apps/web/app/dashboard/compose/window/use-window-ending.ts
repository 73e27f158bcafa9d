import { systemTime } from '@zenqo/contracts/time.ts'
import { useViewLifetime } from '@zenqo/hooks/view-lifetime.ts'
import { useEffect, useEffectEvent } from 'react'
import type { ComposeInitial } from '../core/compose-initial.ts'
import {
  type ComposeSession,
  endCompose,
  minimizeCompose,
  openStoredDraft,
  restoreCompose,
  setComposePhase,
} from '../compose-sessions.ts'
import {
  DISCARD_UNDO_MS,
  dismissComposeToast,
  showDiscardedToast,
  showNotSentToast,
  showSavedToast,
} from '../notices/compose-toasts.ts'
import type { ComposeCore } from '../core/use-compose-core.ts'

/** The ways in which a window ends without sending: closed by the user, closed for another window, or deleted. */
export function useWindowEnding({ id, phase }: ComposeSession, core: ComposeCore, initial: ComposeInitial) {
  const lifetime = useViewLifetime()
  const locked = initial.chatHandoff !== undefined
  const isStored = () => core.hasSavedEdits() || initial.draftId !== undefined
  const isBlank = () => core.isEmpty && !isStored()

  /**
   * Handles the drafts that take no save, and returns whether this is one: a LinkedIn message is never stored, and neither
   * are the newer edits of a mail that was sent elsewhere, nor a text that the server has refused.
   */
  function leaveUnsaved(keepAsPill: () => void): boolean {
    const isUnstorable = core.isLinkedIn && !locked
    const isRefused = core.sentElsewhere || core.syncState === 'rejected'
    // The server may take it now.
    if (isRefused) core.retrySave()
    if (isRefused || (isUnstorable && core.bodyText.trim())) keepAsPill()
    else if (isUnstorable || isBlank()) endCompose(id)
    else return false
    return true
  }

  const giveWay = useEffectEvent(async () => {
    // Not `minimizeCompose`, which would close the next pill, and so on in a loop.
    const keepAsPill = () => setComposePhase(id, 'minimized')
    if (leaveUnsaved(keepAsPill)) return
    if (!(await core.close())) return keepAsPill()
    // The user has gone on to another mail, and may believe that this one still goes out.
    if (core.issueKind === 'send') showNotSentToast(() => openStoredDraft(core.draftId), undefined, core)
  })
  useEffect(() => {
    if (phase === 'closing') void giveWay()
  }, [phase])

  return {
    async close() {
      const isHandled = leaveUnsaved(() => minimizeCompose(id))
      if (isHandled) return
      const hasClosed = await core.close()
      if (hasClosed && !locked && core.hasSavedEdits()) showSavedToast(() => openStoredDraft(core.draftId))
    },

    discard() {
      if (core.sending) return
      if (isBlank()) return endCompose(id)
      setComposePhase(id, 'discarding')
      const toastId = showDiscardedToast(() => {
        stopWaiting()
        restoreCompose(id)
      })
      // Also when nothing is stored yet: unmounting would otherwise save the pending edits.
      const timer = systemTime.after(DISCARD_UNDO_MS, () => {
        stopWaiting()
        core.discard()
      })
      lifetime.addEventListener('abort', stopWaiting)
      function stopWaiting() {
        timer.cancel()
        dismissComposeToast(toastId)
        lifetime.removeEventListener('abort', stopWaiting)
      }
    },
  }
}
