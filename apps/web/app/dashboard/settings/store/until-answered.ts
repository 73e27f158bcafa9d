import { sleep, systemTime, type Time } from '@zenqo/contracts/time.ts'

const RETRY_MS = 2000
const PATIENCE_MS = 30_000

/** For after a lost answer: what lost it can keep the server away for a while. Null while there is no answer. */
export async function untilAnswered<Answer>(
  ask: () => Promise<Answer | null>,
  time: Time = systemTime,
): Promise<Answer | null> {
  for (const startedAt = time.now(); ;) {
    const answer = await ask().catch(() => null)
    if (answer !== null || time.now() - startedAt >= PATIENCE_MS) return answer
    await sleep(time, RETRY_MS)
  }
}
