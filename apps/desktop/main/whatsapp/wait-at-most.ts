import type { Time } from '@zenqo/contracts/time.ts'

/** Settles like `work`, or resolves to undefined after the timeout. The work itself is not cancelled. */
export function waitAtMost<Value>(time: Time, timeoutMs: number, work: Promise<Value>): Promise<Value | undefined> {
  return new Promise((resolve, reject) => {
    const timeout = time.after(timeoutMs, () => resolve(undefined))
    work.then(resolve, reject).finally(timeout.cancel)
  })
}
