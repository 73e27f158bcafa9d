import { systemTime } from '@zenqo/contracts/time.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { useRef, useState } from 'react'
import { DISCARD_UNDO_MS, dismissComposeToast, showDiscardedToast } from '../../compose/notices/compose-toasts.ts'
import { useLatest } from '../../navigation/use-latest.ts'

/** A discard that can be undone for a while. It goes on while the dock is hidden, and completes when that is removed. */
export function useHeldDiscard(handlers: { discard: () => void; onUndo: () => void }) {
  const latest = useLatest(handlers)
  const [isDiscarding, setDiscarding] = useState(false)
  const stopHold = useRef<(() => void) | null>(null)

  /** Returns whether a discard was pending. */
  function release(): boolean {
    const stop = stopHold.current
    stopHold.current = null
    stop?.()
    return stop !== null
  }
  function complete() {
    if (release()) latest.current.discard()
  }
  function undo() {
    if (!release()) return
    setDiscarding(false)
    latest.current.onUndo()
  }
  useLifetimeEffect(() => complete, [])

  function start() {
    if (stopHold.current) return
    setDiscarding(true)
    const toastId = showDiscardedToast(undo)
    const timer = systemTime.after(DISCARD_UNDO_MS, complete)
    stopHold.current = () => {
      timer.cancel()
      dismissComposeToast(toastId)
    }
  }
  return { isDiscarding, start, undo }
}
