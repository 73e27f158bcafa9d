import { errorMessage } from '@zenqo/contracts/error-message.ts'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import {
  hostCapabilitySessionRequestSchema,
  hostCapabilityTicketResponseSchema,
} from '@zenqo/contracts/local-tools/attestation.ts'
import type { LocalToolContinuationResponse } from '@zenqo/contracts/local-tools/host-answers.ts'
import * as steps from '@zenqo/contracts/local-tools/invocation-steps.ts'
import { pageUuid } from '@zenqo/contracts/local-tools/page-checks.ts'
import type { ContinueLocalToolChat } from '@zenqo/contracts/local-tools/records.ts'
import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import { z } from 'zod'
import { deviceHeaders } from '../server/device-headers.ts'
import type { ServerTransport, ServerTransportResponse } from '../server/transport.ts'
import type { LocalToolCredential } from './credential.ts'

const { LOCAL_TOOL_ROUTES: ROUTES } = steps

/** The agent writes the rest of its answer meanwhile, and may use more tools for it. */
const CONTINUATION_TIMEOUT_MS = 10 * 60_000

export type LocalToolTransportError =
  | { kind: 'invalid_request' | 'network_error' | 'invalid_response'; message: string }
  | { kind: 'server_error'; message: string; status: number; code: string | null }

type Answer<Response> = Result<Response, LocalToolTransportError>

const toRequest = ({ apiBaseUrl, token }: LocalToolCredential, path: string, body: unknown) => ({
  method: 'POST',
  url: apiBaseUrl + path,
  headers: deviceHeaders(token, apiBaseUrl),
  body: JSON.stringify(body),
})

/** The calls of one invocation. None of them throws. */
export function createMacLocalToolServerTransport(transport: ServerTransport) {
  const post =
    <Request, Response>(path: string, requestSchema: z.ZodType<Request>, responseSchema: z.ZodType<Response>) =>
    async (credential: LocalToolCredential, request: Request): Promise<Answer<Response>> => {
      const { data: body } = requestSchema.safeParse(request)
      if (!body) return err({ kind: 'invalid_request', message: 'local-tool request failed validation' })
      try {
        return readResponse(await transport.request(toRequest(credential, path, body)), responseSchema)
      } catch (error) {
        return err({ kind: 'network_error', message: errorMessage(error) || 'local-tool request failed' })
      }
    }
  /** For steps that the server takes twice without harm. Their failure would cancel the invocation. */
  const retried =
    <Request, Response>(send: (credential: LocalToolCredential, request: Request) => Promise<Answer<Response>>) =>
    async (credential: LocalToolCredential, request: Request) => {
      const answer = await send(credential, request)
      return !answer.ok && answer.error.kind === 'network_error' ? send(credential, request) : answer
    }
  return {
    createSession: retried(
      post(ROUTES.session, hostCapabilitySessionRequestSchema, hostCapabilityTicketResponseSchema),
    ),
    commit: retried(post(ROUTES.commit, steps.commitLocalToolRequestSchema, steps.commitLocalToolResponseSchema)),
    start: post(ROUTES.start, steps.startLocalToolRequestSchema, steps.startLocalToolResponseSchema),
    complete: post(ROUTES.complete, steps.completeLocalToolRequestSchema, steps.completeLocalToolResponseSchema),
    cancel: post(ROUTES.cancel, steps.cancelLocalToolRequestSchema, steps.cancelLocalToolResponseSchema),
  }
}
export type LocalToolServer = ReturnType<typeof createMacLocalToolServerTransport>

function readResponse<Response>(
  { status, text }: ServerTransportResponse,
  schema: z.ZodType<Response>,
): Answer<Response> {
  const body = parseJsonAs(z.unknown(), text())
  if (body === null) return err({ kind: 'invalid_response', message: 'local-tool response was not JSON' })
  if (status < 200 || status > 299) {
    const { code = null, message = `local-tool server rejected request (${status})` } =
      steps.localToolErrorSchema.safeParse(body).data ?? {}
    return err({ kind: 'server_error', status, code, message })
  }
  const { data } = schema.safeParse(body)
  return data ? ok(data) : err({ kind: 'invalid_response', message: 'local-tool response failed validation' })
}

export const refuseContinuation = (status: number, error: string): LocalToolContinuationResponse => ({
  status,
  body: JSON.stringify({ error }),
  conversationId: null,
})

/** Relays the rest of the chat turn as one text. `signal` aborts when the credential changes. */
export async function continueMacLocalToolChat(
  transport: ServerTransport,
  credential: LocalToolCredential,
  pointer: ContinueLocalToolChat,
  signal: AbortSignal,
): Promise<LocalToolContinuationResponse> {
  const response = await transport
    .request({ ...toRequest(credential, ROUTES.continue, pointer), signal, timeoutMs: CONTINUATION_TIMEOUT_MS })
    .catch(() => null)
  if (signal.aborted) return refuseContinuation(409, 'credential_changed')
  if (!response) return refuseContinuation(503, 'host_unavailable')
  const conversationId = pageUuid.safeParse(response.headers['x-conversation-id']).data ?? null
  return { status: response.status, body: response.text(), conversationId }
}
