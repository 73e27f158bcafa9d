/*
 * Wraps async work in a small store: readers take the state from `getState` and learn of changes
 * through their listener. Each transition passes through `settle`, which also keeps the flag
 * against overlapping runs. The state lives outside the subscription, so the last outcome stays
 * readable after it.
 */
import type { Stop } from '@zenqo/contracts/time.ts'
import { asError } from '@zenqo/local-db/engine/as-error.ts'
import type { DeliveryWake } from '@zenqo/local-db/replication/leading/delivery-wake.ts'

export type RunState<T> =
  | { isLoading: true; error: null; result: null }
  | { isLoading: false; error: null; result: T }
  | { isLoading: false; error: Error; result: null }

const LOADING = { isLoading: true, error: null, result: null } as const

/** Work that can't begin yet. */
export const WAITING = { getState: () => LOADING, subscribe: () => () => {}, retry() {} }

/** Runs while there is a subscriber. `wake` and `retry` run it again, unless it is running. */
export function createRun<T>(work: (signal: AbortSignal) => Promise<T>, wake?: DeliveryWake) {
  let state: RunState<T> = LOADING
  // Set by the latest `subscribe`; until then `retry` does nothing.
  let start: (() => void) | null = null
  return {
    getState: () => state,
    retry: () => start?.(),
    subscribe(listener: () => void): Stop {
      const controller = new AbortController()
      const { signal } = controller
      let isAtWork = false
      function settle(next: RunState<T>) {
        // An outcome that comes after unsubscribing is dropped, even if the work ignores its
        // signal.
        if (signal.aborted) return
        state = next
        // The flag changes before the listener is called, so a listener may retry at once after a
        // failure.
        isAtWork = next.isLoading
        listener()
      }
      function run() {
        if (isAtWork) return
        settle(LOADING)
        work(signal).then(
          result => settle({ isLoading: false, error: null, result }),
          cause => settle({ isLoading: false, error: asError(cause), result: null }),
        )
      }
      start = run
      run()
      const stopWaking = wake?.onWake(() => wake.shouldRun() && run())
      return () => {
        controller.abort()
        stopWaking?.()
      }
    },
  }
}
