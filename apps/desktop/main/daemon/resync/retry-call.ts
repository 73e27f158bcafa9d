import type { PacingClock } from '../../linkedin/pacing/clock.ts'

const MAX_RETRIES = 3
const RETRY_MS = 5000

/** For calls that the server takes twice without harm. A failure would begin the whole sweep again. */
export async function retryCall<Value>(
  { clock }: { clock: Pick<PacingClock, 'sleep'> },
  owner: { owns(): boolean },
  call: () => Promise<Value>,
): Promise<Value> {
  for (let triesLeft = MAX_RETRIES; ; triesLeft--) {
    if (!owner.owns()) throw new Error('Connection import owner changed')
    try {
      return await call()
    } catch (error) {
      if (triesLeft === 0) throw error
    }
    await clock.sleep(RETRY_MS)
  }
}
