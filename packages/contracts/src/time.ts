/** Ends what was started: a listener, a timer, a subscription. Calling it again does nothing. */
export type Stop = () => void

export interface Timer {
  cancel(): void
}

/** Clock and timers. They come in as an argument, so that a test can move time. */
export interface Time {
  /** Wall clock, in milliseconds since the Unix epoch. It can jump. */
  now(): number
  /** Milliseconds since some fixed moment. It never goes back. */
  monotonic(): number
  /** Runs `work` once, `delayMs` from now. */
  after(delayMs: number, work: () => void): Timer
  /** Runs `work` each `periodMs`, first after one period. */
  every(periodMs: number, work: () => void): Timer
}

/** The longest delay that the runtime's own timers can hold; they fire a longer one at once. */
const MAX_TIMER_MS = 2 ** 31 - 1

export const systemTime: Time = {
  now: () => Date.now(),
  monotonic: () => performance.now(),
  after(delayMs, work) {
    let id = setTimeout(run, Math.min(delayMs, MAX_TIMER_MS))
    let leftMs = delayMs - MAX_TIMER_MS
    function run() {
      if (leftMs <= 0) return work()
      id = setTimeout(run, Math.min(leftMs, MAX_TIMER_MS))
      leftMs -= MAX_TIMER_MS
    }
    return { cancel: () => clearTimeout(id) }
  },
  every(periodMs, work) {
    const id = setInterval(work, periodMs)
    return { cancel: () => clearInterval(id) }
  },
}

/** Resolves after `delayMs`; rejects with the signal's reason as soon as that aborts. */
export function sleep(time: Time, delayMs: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) return reject(signal.reason)
    const timer = time.after(delayMs, () => {
      signal?.removeEventListener('abort', stop)
      resolve()
    })
    function stop() {
      timer.cancel()
      reject(signal?.reason)
    }
    signal?.addEventListener('abort', stop, { once: true })
  })
}

export const DAY_MS = 86_400_000
