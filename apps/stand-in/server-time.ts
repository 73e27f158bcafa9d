import { systemTime, type Time, type Timer } from '@zenqo/contracts/time.ts'

/** The system's clock, with timers that end when `signal` aborts, and whose failing work doesn't end the process. */
export function createServerTime(signal: AbortSignal): Time {
  const timers = new Set<Timer>()
  signal.addEventListener('abort', () => timers.forEach(timer => timer.cancel()))

  const schedule = (kind: 'after' | 'every') => (delayMs: number, work: () => unknown) => {
    const timer = systemTime[kind](delayMs, async () => {
      if (kind === 'after') timers.delete(timer)
      try {
        await work()
      } catch (error) {
        if (!signal.aborted) console.error('[stand-in] a timer failed', error)
      }
    })
    if (signal.aborted) timer.cancel()
    else timers.add(timer)
    return {
      cancel() {
        timers.delete(timer)
        timer.cancel()
      },
    }
  }
  return { ...systemTime, after: schedule('after'), every: schedule('every') }
}
