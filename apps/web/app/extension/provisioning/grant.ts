/*
 * Gets a one-time grant from the server and hands it to the extension. Failures come back as
 * results whose `retryable` tells the provisioner whether another attempt makes sense. The
 * `requestId` given to a grant when it is minted ties the extension's answer to it.
 */
import { LOCAL_DEVELOPMENT_HOST } from '@zenqo/contracts/deployment.ts'
import { ExtensionProvisionGrantMintResponse } from '@zenqo/contracts/devices/device-token.ts'
import { handshake, type ProvisionRequestDetail } from '@zenqo/contracts/extension-handshake.ts'
import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { ServerError } from '@zenqo/hooks/server/server-error.ts'
import { onExtensionEvent, sendToExtension } from '../events.ts'
import { waitFor } from '../wait-for.ts'

const MINT_PATH = '/api/auth/extension-provision-grant'
const REDEMPTION_PATH = '/api/extension/v1/auth/provision'
const PREWARM_TIMEOUT_MS = 60_000

export interface ProvisionFailure {
  code: 'unavailable' | 'mint_failed' | 'auth_required' | 'invalid_response' | 'ack_rejected' | 'ack_timeout'
  retryable: boolean
}

/** A credential: it lives in memory only, and goes nowhere but into the provision event. */
export type MintedGrant = ProvisionRequestDetail

export const isExactLocalhostDevelopment = () => location.host === LOCAL_DEVELOPMENT_HOST

export async function mintExtensionGrant(deviceId: string | null): Promise<Result<MintedGrant, ProvisionFailure>> {
  // Must finish before the mint, since the grant's time runs from then on. A failed prewarm is
  // swallowed and does not stop the mint.
  if (isExactLocalhostDevelopment()) await prewarmExtensionRedemptionRoute()
  try {
    const body = deviceId ? { deviceId } : {}
    const response = await callServer(MINT_PATH, { body, schema: ExtensionProvisionGrantMintResponse })
    // Made once per mint, so a grant that is sent again keeps its id, and a late answer to the
    // first sending still counts.
    return ok({ ...response, requestId: crypto.randomUUID() })
  } catch (error) {
    // Other errors are thrown on, and the provisioner's queue turns them into a retryable
    // "unavailable".
    if (!(error instanceof ServerError)) throw error
    const { kind, status } = error
    if (kind === 'invalid') return err({ code: 'invalid_response', retryable: false })
    if (status === 401) return err({ code: 'auth_required', retryable: false })
    // No status, 429 and 5xx may pass with time, so 503 is retried, while 404 is final.
    return err({ code: 'mint_failed', retryable: status === null || status === 429 || status >= 500 })
  }
}

/** A development server compiles a route on first use, which can outlast the grant. The response is irrelevant. */
const prewarmExtensionRedemptionRoute = () =>
  fetch(REDEMPTION_PATH, {
    method: 'HEAD',
    cache: 'no-store',
    credentials: 'omit',
    signal: AbortSignal.timeout(PREWARM_TIMEOUT_MS),
  }).catch(() => null)

/** Hands the grant to the extension and returns its device id, if it confirms being signed in as the expected user. */
export function dispatchProvisionAndAwaitAck(
  grant: MintedGrant,
  expectedUserId: string,
  timeoutMs: number,
  time: Time,
) {
  // Listens before the grant is sent, or an immediate answer would be lost.
  const acknowledged = waitFor<Result<string, ProvisionFailure>>(
    settle =>
      onExtensionEvent(handshake.EVENT_AUTH_PROVISION_ACK, ({ requestId, success, userId, deviceId }) => {
        // An answer to another grant is ignored, and the wait goes on.
        if (requestId !== grant.requestId) return
        // The fields are unchecked, so the comparisons are strict: "true" as a string or an empty
        // device id means rejection.
        const isAccepted = success === true && userId === expectedUserId && typeof deviceId === 'string' && deviceId
        settle(isAccepted ? ok(deviceId) : err({ code: 'ack_rejected', retryable: true }))
      }),
    { time, timeoutMs, fallback: err({ code: 'ack_timeout', retryable: true }) },
  )
  sendToExtension(handshake.EVENT_AUTH_PROVISION, grant)
  return acknowledged
}
