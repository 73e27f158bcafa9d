import { sleep, systemTime, type Time } from '@zenqo/contracts/time.ts'
import { fetchDesktopContext } from '../../../session/fetch-desktop-context.ts'

const RETRY_MS = 2000
const PATIENCE_MS = 30_000

/** Whether the server has ended the session. What lost its answer can keep it away for a while; then it is false. */
export async function hasSessionEnded(
  time: Time = systemTime,
  readContext: (signal: AbortSignal) => Promise<{ kind: string }> = fetchDesktopContext,
): Promise<boolean> {
  for (const startedAt = time.now(); ;) {
    const { kind } = await readContext(new AbortController().signal)
    if (kind !== 'unavailable' || time.now() - startedAt >= PATIENCE_MS) return kind === 'rejected'
    await sleep(time, RETRY_MS)
  }
}
