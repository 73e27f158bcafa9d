/*
 * Sends device job requests through the shared transport with the device's token, and returns
 * status and parsed body for the caller to judge.
 */
import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { parseJson } from '@zenqo/contracts/json.ts'
import { toStorableData } from '@zenqo/contracts/storable-text.ts'
import { deviceHeaders } from '../../../server/device-headers.ts'
import type { ServerTransport } from '../../../server/transport.ts'

/** Rejects only when the request could not be made. Unlike the daemon's other calls, every status is an answer. */
export type DeviceJobHttp = (
  path: string,
  request: { method: 'GET' | 'POST'; body?: unknown; signal?: AbortSignal },
) => Promise<{ status: number; body: unknown }>

export function createDeviceJobTransportHttp(deps: {
  transport: ServerTransport
  getToken(): string | null
}): DeviceJobHttp {
  return async (path, { body, ...request }) => {
    const token = deps.getToken()
    // Without a token nothing is sent. The made-up 401 lets callers treat a sign-out like any
    // other status.
    if (token === null) return { status: 401, body: { error: 'signed_out' } }
    const response = await deps.transport.request({
      ...request,
      url: API_ORIGIN + path,
      headers: deviceHeaders(token),
      ...(body !== undefined && { body: JSON.stringify(toStorableData(body)) }),
    })
    // An empty object stands in for a body that yields no JSON value, so the status still counts.
    return { status: response.status, body: parseJson(response.text()) ?? {} }
  }
}
