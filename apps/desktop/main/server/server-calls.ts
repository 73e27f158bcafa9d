import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { errorMessage } from '@zenqo/contracts/error-message.ts'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import { z } from 'zod'
import { isCredentialRejected } from './credential-rejection.ts'
import { deviceHeaders } from './device-headers.ts'
import { ServerAuthError, ServerError, ServerRateLimitError } from './server-errors.ts'
import type { ServerTransport, ServerTransportResponse } from './transport.ts'

interface ServerCall {
  /** "GET" by default. */
  method?: string
  /** JSON text. */
  body?: string
}
export type ServerRefusal =
  | { kind: 'refused'; status: number; code: string | null }
  /** No answer came, or one that is no JSON. */
  | { kind: 'transport'; message: string }

export interface ServerCalls {
  /**
   * Returns the body of a success, parsed. Throws a `ServerAuthError`, `ServerRateLimitError` or `ServerError`, or what
   * the transport throws.
   */
  call(path: string, call?: ServerCall): Promise<unknown>
  /** Never throws. */
  callNative(path: string, call?: ServerCall): Promise<Result<unknown, ServerRefusal>>
  /** For a route with rules of its own: throws for want of a credential, and returns the response as it is. */
  exchange(path: string, call?: ServerCall): Promise<ServerTransportResponse>
}

export interface ServerCredential {
  /** The device token of this moment. */
  getToken: () => string | null
  /** The server refused the credential on this path. */
  onTokenRejected: (path: string) => void
}

const DEFAULT_RETRY_AFTER_SECONDS = 60
/** They say how a route sees this device, not that its credential is bad. */
const ROUTE_REFUSAL_CODES = new Set<string | null>(['device_unbound', 'client_unsupported', 'device_revoked'])

/** Calls the product server as this device. */
export function createServerCalls(
  transport: ServerTransport,
  { getToken, onTokenRejected }: ServerCredential,
): ServerCalls {
  const send = (token: string, path: string, { method = 'GET', body }: ServerCall = {}) =>
    transport.request({
      method,
      url: API_ORIGIN + path,
      headers: deviceHeaders(token),
      ...(body !== undefined && { body }),
    })
  const exchange: ServerCalls['exchange'] = async (path, call) => {
    const token = getToken()
    if (token === null) throw new ServerAuthError('no device token — provision from the renderer', 401)
    return send(token, path, call)
  }

  return {
    exchange,
    async call(path, call) {
      const response = await exchange(path, call)
      const { status } = response
      if (status === 403 || status === 404) {
        if (isFromServer(response)) onTokenRejected(path)
        throw new ServerAuthError('device token rejected', status)
      }
      if (status === 429) throw new ServerRateLimitError(retryAfterSeconds(response))
      const body = response.text()
      if (isSuccess(status)) return JSON.parse(body)
      const { code, error } = failureNames(body)
      throw new ServerError(status, body, code ?? error)
    },
    async callNative(path, call) {
      const token = getToken()
      if (token === null) return err({ kind: 'refused', status: 401, code: 'no_device_token' })
      try {
        const response = await send(token, path, call)
        const { status } = response
        const body = response.text()
        if (isSuccess(status)) return parseBody(body)
        const code = failureNames(body).error
        const isRefused = (status === 403 || status === 404) && !ROUTE_REFUSAL_CODES.has(code)
        if (isRefused && isFromServer(response)) onTokenRejected(path)
        return err({ kind: 'refused', status, code })
      } catch (error) {
        return err({ kind: 'transport', message: errorMessage(error) })
      }
    },
  }
}

export const isSuccess = (status: number) => status >= 200 && status < 300

/** A date in that header counts as none. */
export function retryAfterSeconds({ headers }: ServerTransportResponse): number {
  const seconds = Number(headers['retry-after'] ?? NaN)
  return Number.isFinite(seconds) ? seconds : DEFAULT_RETRY_AFTER_SECONDS
}

const name = z.string().nullable().catch(null).default(null)
const FailureNames = z.object({ code: name, error: name })
const failureNames = (body: string) => parseJsonAs(FailureNames, body) ?? { code: null, error: null }

/** A proxy refuses with a page of its own while the server is away, which says nothing about the credential. */
export const isFromServer = (response: ServerTransportResponse) =>
  isCredentialRejected(response) || parseJsonAs(FailureNames, response.text()) !== null

function parseBody(body: string): Result<unknown, ServerRefusal> {
  try {
    return ok(JSON.parse(body) as unknown)
  } catch {
    return err({ kind: 'transport', message: 'response was not JSON' })
  }
}
