import { type Stop, systemTime, type Time } from '@zenqo/contracts/time.ts'

const RETURN_AFTER_MS = 30 * 60_000

let hasStartedOnce = false

/** Reports the page's first session, and a new one whenever the window returns after a long time hidden. */
export function startAppSession(onStart: () => void, clock: Pick<Time, 'now'> = systemTime): Stop {
  if (!hasStartedOnce) onStart()
  hasStartedOnce = true
  let hiddenAt: number | null = null
  function handleVisibility() {
    const isHidden = document.visibilityState === 'hidden'
    if (!isHidden && hiddenAt !== null && clock.now() - hiddenAt >= RETURN_AFTER_MS) onStart()
    hiddenAt = isHidden ? clock.now() : null
  }
  document.addEventListener('visibilitychange', handleVisibility)
  return () => document.removeEventListener('visibilitychange', handleVisibility)
}
