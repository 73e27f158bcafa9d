import { untilAborted } from '../until-aborted.ts'

export interface SharedRun<T> {
  /** Waits for the run's outcome. `cancelled` makes the error of a caller that gives up before that. */
  join(signal: AbortSignal | undefined, cancelled: () => Error): Promise<T>
}

/** One run for several callers. Its own signal aborts when the last of them has given up. */
export function shareRun<T>(run: (signal: AbortSignal) => Promise<T>, onEnd: () => void): SharedRun<T> {
  const abandoned = new AbortController()
  let callers = 0
  const outcome = run(abandoned.signal).finally(onEnd)
  outcome.catch(() => {})
  return {
    async join(signal, cancelled) {
      callers += 1
      try {
        return await untilAborted(outcome, signal, cancelled)
      } finally {
        callers -= 1
        if (callers === 0) {
          onEnd()
          abandoned.abort()
        }
      }
    },
  }
}
