import { sleep, type Time } from '@zenqo/contracts/time.ts'

export const STOPPED_MESSAGE = 'The request was stopped.'

export const stoppedError = () => new DOMException(STOPPED_MESSAGE, 'AbortError')

/** Waits between two polls, and rejects as soon as the turn is aborted. */
export function waitForContinuationReconcile(signal: AbortSignal, ms: number, time: Time): Promise<void> {
  return sleep(time, ms, signal).catch(() => Promise.reject(stoppedError()))
}

export type HostCall =
  | { kind: 'answered'; answer: unknown }
  | { kind: 'aborted' | 'timed_out' | 'unavailable' | 'rejected' }

/**
 * Races a bridge call against the signal and a timeout. The call itself can't be cancelled: a late answer is dropped.
 * `start` returns undefined when the bridge lacks the method.
 */
export function callHost(
  start: () => Promise<unknown> | undefined,
  signal: AbortSignal,
  timeout?: { time: Time; ms: number },
): Promise<HostCall> {
  return new Promise(resolve => {
    if (signal.aborted) return resolve({ kind: 'aborted' })
    const pending = start()
    if (!pending) return resolve({ kind: 'unavailable' })

    const timer = timeout?.time.after(timeout.ms, () => settle({ kind: 'timed_out' }))
    const onAbort = () => settle({ kind: 'aborted' })
    function settle(call: HostCall) {
      timer?.cancel()
      signal.removeEventListener('abort', onAbort)
      resolve(call)
    }
    signal.addEventListener('abort', onAbort)
    pending.then(
      answer => settle({ kind: 'answered', answer }),
      () => settle({ kind: 'rejected' }),
    )
  })
}
