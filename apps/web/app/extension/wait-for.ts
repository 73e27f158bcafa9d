import type { Stop, Time } from '@zenqo/contracts/time.ts'

/**
 * Resolves with the first value that `listen` reports, or with `fallback` after the timeout. Listening starts before
 * this returns, so a request sent afterwards can be answered synchronously.
 */
export function waitFor<Value>(
  listen: (settle: (value: Value) => void) => Stop,
  { time, timeoutMs, fallback }: { time: Time; timeoutMs: number; fallback: Value },
): Promise<Value> {
  return new Promise(resolve => {
    const timer = time.after(timeoutMs, () => settle(fallback))
    const stop = listen(settle)
    function settle(value: Value) {
      timer.cancel()
      stop()
      resolve(value)
    }
  })
}
