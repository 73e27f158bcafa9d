/*
 * Repeats a provisioning run on timers and on signals from the browser until it is stopped.
 * `cancelRun` belongs to the run scheduled last, so a signal replaces a waiting run instead of
 * adding one.
 */
import type { Stop, Time } from '@zenqo/contracts/time.ts'
import type { ExtensionProvisionResult } from './provisioner.ts'

const EVENT_EXTENSION_PROVISION_RETRY = 'zenqo:extension-provision-retry'
const PROVISION_HOOK_RECOVERY_DELAY_MS = 4000
const PROVISION_HOOK_MAX_FAILED_RUNS = 2

/** Provisions at once and once more after a retryable failure, then again only when something suggests it may work. */
export function keepProvisioned(provision: () => Promise<ExtensionProvisionResult>, time: Time): Stop {
  let cancelRun = schedule(0)

  function schedule(failedRuns: number): Stop {
    // Cancelling the timer cannot stop a run under way, so this keeps its result from scheduling
    // another.
    let isCancelled = false
    const timer = time.after(failedRuns === 0 ? 0 : PROVISION_HOOK_RECOVERY_DELAY_MS, async () => {
      // Offline, the round ends here, and the "online" event starts a new one.
      if (!navigator.onLine) return
      const result = await provision()
      if (isCancelled || result.ok || !result.error.retryable) return
      // After the first failure 1 < 2 schedules a second run, and after that 2 < 2 ends the round.
      if (failedRuns + 1 < PROVISION_HOOK_MAX_FAILED_RUNS) cancelRun = schedule(failedRuns + 1)
    })
    return () => {
      isCancelled = true
      timer.cancel()
    }
  }

  const stopListening = onReasonToRetry(() => {
    cancelRun()
    // Starts again from no failures, which allows two more runs.
    cancelRun = schedule(0)
  })
  return () => {
    stopListening()
    cancelRun()
  }
}

function onReasonToRetry(retry: () => void): Stop {
  const controller = new AbortController()
  const { signal } = controller
  let wasBlurred = false
  const handleFocus = () => {
    if (wasBlurred) retry()
    wasBlurred = false
  }
  window.addEventListener('blur', () => (wasBlurred = true), { signal })
  window.addEventListener('focus', handleFocus, { signal })
  window.addEventListener('online', retry, { signal })
  // `persisted` means the page came back from the back/forward cache, where no effect runs anew.
  window.addEventListener('pageshow', ({ persisted }) => persisted && retry(), { signal })
  window.addEventListener(EVENT_EXTENSION_PROVISION_RETRY, retry, { signal })
  document.addEventListener('visibilitychange', () => !document.hidden && retry(), { signal })
  // Removes all the listeners above, since they share the signal.
  return () => controller.abort()
}
