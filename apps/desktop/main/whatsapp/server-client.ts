/*
 * Sends the WhatsApp calls of this device to the server and turns each reply into one of a few
 * outcomes a caller can switch on. The three calls differ only in path and response schema; `post`
 * adds the credential and the timeout, and `classify` judges the reply by its code first and its
 * status second.
 */
import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import {
  CLAIM_PATH,
  ClaimResponse,
  CONNECTION_REVOKED_CODE,
  DEVICE_IDENTITY_REQUIRED_CODE,
  EVENTS_PATH,
  EventsResponse,
  OWNED_BY_OTHER_DEVICE_CODE,
  STATUS_PATH,
  StatusResponse,
  type ClaimRequest,
  type StatusRequest,
  type WhatsAppBatch,
} from '@zenqo/contracts/whatsapp/device-api.ts'
import { z } from 'zod'
import { isCredentialRejected } from '../server/credential-rejection.ts'
import { deviceHeaders } from '../server/device-headers.ts'
import type { ServerTransport, ServerTransportResponse } from '../server/transport.ts'

const REQUEST_TIMEOUT_MS = 45_000

type WhatsAppServerOutcome<Data> =
  | { kind: 'ok'; data: Data }
  | { kind: 'unauthorized'; status: number }
  | { kind: 'revoked' }
  | { kind: 'other_device' }
  | { kind: 'identity_required' }
  | { kind: 'invalid'; status: number; code: string | null }
  | { kind: 'transient'; status: number | null; retryAfterMs: number | null }

/** No call rejects: every failure is an outcome. */
export interface WhatsAppServerClient {
  claim(body: ClaimRequest): Promise<WhatsAppServerOutcome<ClaimResponse>>
  status(body: StatusRequest): Promise<WhatsAppServerOutcome<StatusResponse>>
  events(body: WhatsAppBatch): Promise<WhatsAppServerOutcome<EventsResponse>>
}

/**
 * The same outcome as a 401 from the server, so callers need no separate case for a missing
 * credential.
 */
export const NOT_SIGNED_IN = { kind: 'unauthorized', status: 401 } as const

export function createWhatsAppServerClient({
  transport,
  readCredential,
  time,
  baseUrl = API_ORIGIN,
}: {
  transport: ServerTransport
  readCredential(): { token: string } | null
  time: Pick<Time, 'after'>
  baseUrl?: string
}): WhatsAppServerClient {
  async function post<Data>(path: string, body: object, schema: z.ZodType<Data>): Promise<WhatsAppServerOutcome<Data>> {
    // Read anew for each call, so a sign-in or sign-out takes effect with the next request.
    // Without a credential nothing is sent.
    const credential = readCredential()
    if (!credential) return NOT_SIGNED_IN
    const controller = new AbortController()
    const timeout = time.after(REQUEST_TIMEOUT_MS, () => controller.abort())
    try {
      const response = await transport.request({
        method: 'POST',
        url: baseUrl + path,
        headers: deviceHeaders(credential.token),
        body: JSON.stringify(body),
        signal: controller.signal,
      })
      return classify(response, schema)
    } catch {
      // A failed request and one aborted by the timeout both end here. The null status tells them
      // from an answer of the server.
      return { kind: 'transient', status: null, retryAfterMs: null }
    } finally {
      // Otherwise the timer would stay pending for up to 45 s after the answer.
      timeout.cancel()
    }
  }

  return {
    claim: body => post(CLAIM_PATH, body, ClaimResponse),
    status: body => post(STATUS_PATH, body, StatusResponse),
    events: body => post(EVENTS_PATH, body, EventsResponse),
  }
}

function classify<Data>(response: ServerTransportResponse, schema: z.ZodType<Data>): WhatsAppServerOutcome<Data> {
  const { status, headers } = response
  const text = response.text()
  const code = responseCode(text)
  // These codes are checked before the status because they can come with any: a 200 that carries
  // the revoked code must not pass for a success.
  if (code === CONNECTION_REVOKED_CODE) return { kind: 'revoked' }
  if (code === OWNED_BY_OTHER_DEVICE_CODE) return { kind: 'other_device' }
  if (code === DEVICE_IDENTITY_REQUIRED_CODE) return { kind: 'identity_required' }
  if (status >= 200 && status < 300) {
    const data = parseJsonAs(schema, text)
    // A success whose body does not fit the schema is treated as a passing fault and keeps its 2xx
    // status.
    return data === null ? { kind: 'transient', status, retryAfterMs: null } : { kind: 'ok', data }
  }
  // A 403 with a code is a refusal for some other reason, so it does not count against the
  // credential and falls through to transient.
  if (status === 401 || isCredentialRejected(response) || (status === 403 && code === null)) {
    return { kind: 'unauthorized', status }
  }
  if ([400, 413, 422].includes(status)) return { kind: 'invalid', status, code }
  // Only a positive number of seconds counts: '2' gives 2000 ms. A missing header or a date
  // becomes NaN, and so null.
  const seconds = Number(headers['retry-after'])
  return { kind: 'transient', status, retryAfterMs: Number.isFinite(seconds) && seconds > 0 ? seconds * 1000 : null }
}

/**
 * Takes the first string of `code` and `error`, in that order. `{ code: 1, error: 'large' }` gives
 * 'large', and a body with neither gives null.
 */
function responseCode(text: string): string | null {
  const body = parseJsonAs(z.looseObject({}), text)
  return [body?.code, body?.error].find(value => typeof value === 'string') ?? null
}
