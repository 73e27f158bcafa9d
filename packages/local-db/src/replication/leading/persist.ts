import { sleep, type Time } from '@zenqo/contracts/time.ts'

const FIRST_RETRY_MS = 1000
const MAX_RETRY_MS = 60_000

export interface Persistence {
  time: Time
  /** Ends the trying. */
  signal: AbortSignal
  /** Returns whether to try again. */
  onFailure: (error: unknown) => boolean
}

/** Does the work until it succeeds, at growing intervals. */
export async function persist(work: () => Promise<void>, { time, signal, onFailure }: Persistence): Promise<void> {
  for (let retryMs = FIRST_RETRY_MS; !signal.aborted; retryMs = Math.min(2 * retryMs, MAX_RETRY_MS)) {
    try {
      return await work()
    } catch (error) {
      if (signal.aborted || !onFailure(error)) return
    }
    await sleep(time, retryMs, signal).catch(() => {})
  }
}
