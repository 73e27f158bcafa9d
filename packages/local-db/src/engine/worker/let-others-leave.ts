import { sleep, type Time } from '@zenqo/contracts/time.ts'
import { electionLockName } from './messages.ts'

const LOOK_EVERY_MS = 25
/** Less than a sign-out gives a window to close. */
const MAX_WAIT_MS = 1500

/**
 * For an owner that is about to close: waits a moment for the workers that would take its place to go first. At a
 * sign-out all windows close at once, and one that lost the owner halfway would have to start the engine to finish.
 */
export async function letOthersLeave(storeId: string, time: Time): Promise<void> {
  const end = time.monotonic() + MAX_WAIT_MS
  while (time.monotonic() < end) {
    const { pending = [] } = await navigator.locks.query()
    if (!pending.some(({ name }) => name === electionLockName(storeId))) return
    await sleep(time, LOOK_EVERY_MS)
  }
}
