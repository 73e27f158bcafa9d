import type { ChatTurnStopReason } from '@zenqo/contracts/chat/stop-reasons.ts'
import type { ChatTurnStopRequest } from '@zenqo/contracts/chat/turn-request.ts'
import { sleep, type Time } from '@zenqo/contracts/time.ts'
import { isConnectionLost } from '@zenqo/hooks/server/call-server.ts'
import { postJson, TURN_STOP_ENDPOINT } from './routes.ts'
import { readJsonObject } from './turn-failure.ts'

/** A stop can overtake the post of its turn, and is then answered with 404. */
export const SETTLE_RETRY_DELAYS_MS = [0, 500, 1500]
const LOST_STOP_RETRY_MS = 3000
export const SETTLE_SEGMENT_FINISHING_DELAYS_MS = [1000, 2000, 4000, 8000]

/** Tells the server that a turn has ended on this side. Returns whether the server settled it. */
export async function settleTurnOnServer(
  { conversationId, turnId, phase }: Omit<ChatTurnStopRequest, 'reason'>,
  reason: ChatTurnStopReason,
  time: Time,
): Promise<boolean> {
  const postAfter = async (delayMs: number) => {
    if (delayMs > 0) await sleep(time, delayMs)
    const request: ChatTurnStopRequest = { conversationId, turnId, reason, phase }
    const response = await postJson(TURN_STOP_ENDPOINT, request, { keepalive: true }).catch(() => null)
    if (!response || isConnectionLost(response)) return null
    return { ok: response.ok, status: response.status, body: await readJsonObject(response) }
  }

  let answer: Awaited<ReturnType<typeof postAfter>> = null
  for (const delayMs of SETTLE_RETRY_DELAYS_MS) {
    answer = await postAfter(delayMs)
    if (answer && answer.status !== 404) break
  }
  // Until the server hears of the stop, it refuses every further question in the conversation.
  while (!answer) answer = await postAfter(LOST_STOP_RETRY_MS)
  if (reason === 'device_unreachable') {
    for (const delayMs of SETTLE_SEGMENT_FINISHING_DELAYS_MS) {
      if (!answer?.ok || answer.body.settled !== 'device_took_read') break
      answer = await postAfter(delayMs)
    }
  }
  return answer?.ok === true
}
