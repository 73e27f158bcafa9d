/*
 * Sends a chat turn to the server and hands back the first answer other than 202, whatever its
 * status. A lost connection, an abort or too many 202s throw instead. Each repeat sends the same
 * body, after a wait taken from the Retry-After header of the last answer.
 */
import type { ChatTurnRequest } from '@zenqo/contracts/chat/turn-request.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { isConnectionLost } from '@zenqo/hooks/server/call-server.ts'
import { waitForContinuationReconcile } from '../local-tools/call-host.ts'
import { LOCAL_TOOL_RECONCILE_MAX_POLLS } from '../local-tools/continuation.ts'
import { CHAT_ENDPOINT, postJson } from './routes.ts'
import { discardBody, TurnFailure } from './turn-failure.ts'

const MIN_RETRY_MS = 25
const MAX_RETRY_MS = 5000
const DEFAULT_RETRY_MS = 1000

/** Posts the turn, and again for as long as the server answers 202: accepted, but not ready. */
export async function postTurn(body: ChatTurnRequest, signal: AbortSignal, time: Time): Promise<Response> {
  for (let posts = 1; ; posts++) {
    const response = await postJson(CHAT_ENDPOINT, body, { signal }).catch(() => null)
    // The catch above turns an aborted fetch into null too, so the abort must be thrown before
    // null is taken for a network error.
    signal.throwIfAborted()
    if (!response || isConnectionLost(response)) throw new TurnFailure('failed', 'Network error.', { transport: true })
    if (response.status !== 202) return response

    discardBody(response)
    if (posts === LOCAL_TOOL_RECONCILE_MAX_POLLS) {
      throw new TurnFailure('timed_out', 'The accepted chat turn did not settle within the recovery bound.')
    }
    await waitForContinuationReconcile(signal, retryDelayMs(response), time)
  }
}

function retryDelayMs({ headers }: Response): number {
  // An HTTP date becomes NaN and waits 1000 ms; `0` is raised to 25 ms and `60` is cut to 5000 ms.
  const seconds = Number(headers.get('Retry-After'))
  if (!Number.isFinite(seconds) || seconds < 0) return DEFAULT_RETRY_MS
  return Math.min(Math.max(seconds * 1000, MIN_RETRY_MS), MAX_RETRY_MS)
}
