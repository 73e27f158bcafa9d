import type { ChatTurnStopReason } from '@zenqo/contracts/chat/stop-reasons.ts'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import type { ContinueLocalToolChat } from '@zenqo/contracts/local-tools/records.ts'
import { z } from 'zod'
import { DEVICE_UUID, type LocalToolHost } from './bridge.ts'
import { callHost, stoppedError, waitForContinuationReconcile } from './call-host.ts'

export const LOCAL_TOOL_RECONCILE_MAX_POLLS = 370
/** The host passes on no Retry-After, and every poll makes it check the user's LinkedIn session. */
const CONTINUATION_POLL_MS = 1000
const MAX_BODY_LENGTH = 10_000_000
/**
 * The server has not settled the read yet, or can't be reached. Asking again is safe, also after a lost response: the
 * server continues a turn once, and answers any further request with a conflict.
 */
const ASK_AGAIN = [202, 503]

const hostAnswer = z.object({
  status: z.int().min(200).max(599),
  body: z.string().refine(body => body.length <= MAX_BODY_LENGTH),
  conversationId: DEVICE_UUID.nullable().catch(null),
})

/**
 * Refusals by the host itself, which asking again won't change. Any other 409 means that another window or device is
 * serving the continuation.
 */
const hostRefusal = z.object({
  error: z.enum(['provider_binding_changed', 'credential_changed', 'binding_mismatch', 'storage_error']),
})

const failure = (status: number, reason: ChatTurnStopReason, message: string) =>
  Response.json({ reason, message }, { status })

/** Returns the next segment of the answer, or a failure response. Rejects only when the turn is aborted. */
export async function postLocalToolContinuation(
  pointer: ContinueLocalToolChat,
  signal: AbortSignal,
  { bridge, time }: LocalToolHost,
): Promise<Response> {
  for (let poll = 1; poll <= LOCAL_TOOL_RECONCILE_MAX_POLLS; poll++) {
    if (poll > 1) await waitForContinuationReconcile(signal, CONTINUATION_POLL_MS, time)
    const call = await callHost(() => bridge?.continueLocalTool?.(pointer), signal)
    if (call.kind === 'aborted') throw stoppedError()
    if (call.kind !== 'answered') return failure(503, 'device_unreachable', 'The desktop local host is unavailable.')
    const response = toResponse(call.answer)
    if (!ASK_AGAIN.includes(response.status)) return response
  }
  return failure(504, 'timed_out', 'The prior agent segment did not settle within the recovery bound.')
}

function toResponse(value: unknown): Response {
  const answer = hostAnswer.safeParse(value).data
  if (!answer) return failure(502, 'failed', 'The desktop host returned an invalid response.')
  const { status, body, conversationId } = answer
  const isSuccess = status < 300
  if (isSuccess && status !== 202 && !(status === 200 && body.includes('data:'))) {
    return failure(502, 'failed', 'The desktop host returned an invalid continuation stream.')
  }
  const error = isSuccess ? null : parseJsonAs(hostRefusal, body)?.error
  if (error) return failure(412, error === 'provider_binding_changed' ? 'linkedin_account_changed' : 'failed', error)
  const headers = {
    'Content-Type': isSuccess ? 'text/event-stream' : 'application/json',
    ...(conversationId && { 'X-Conversation-Id': conversationId }),
  }
  // The Response constructor throws for a 304 with a body.
  return new Response(status === 304 ? null : body, { status, headers })
}
