import type { LoginProvider } from '@zenqo/contracts/desktop/sign-in.ts'
import type { ZenqoDesktop } from '@zenqo/contracts/desktop-bridge.ts'
import { DeviceTokenMintResponse } from '@zenqo/contracts/devices/device-token.ts'
import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import { z } from 'zod'
import { readSession } from '../identity/auth-client.ts'
import { exchangeNativeSession } from './native-session.ts'

export type RepairResult = Result<undefined, RepairFailure>
type RepairFailure =
  /** Only a new sign-in helps. */
  | 'reauth-required'
  | 'provision-failed'
  /** The answer, or the session, is another user's. */
  | 'account-mismatch'
  | 'invalid-response'

type Host = Pick<ZenqoDesktop, 'provisionDeviceToken'>

const ReconnectRequired = z.object({ code: z.literal('device_reconnect_required') })

/** Gets the host a credential on the strength of the page's session. */
export async function provisionAbsentDeviceCredentialFromSession(host: Host, userId: string): Promise<RepairResult> {
  const session = await readSession().catch(() => null)
  if (session?.user.id !== userId) return err('reauth-required')
  const response = await fetch('/api/auth/device-token', {
    method: 'POST',
    headers: { authorization: `Bearer ${session.access_token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ platform: 'mac_daemon' }),
  }).catch(() => null)
  const body: unknown = await response?.json().catch(() => null)
  if (!response?.ok) {
    const isRefused =
      response?.status === 401 || (response?.status === 403 && ReconnectRequired.safeParse(body).success)
    return err(isRefused ? 'reauth-required' : 'provision-failed')
  }
  const minted = DeviceTokenMintResponse.safeParse(body).data
  if (minted && minted.userId !== userId) return err('account-mismatch')
  const expiresAt = Math.floor(Date.parse(minted?.expiresAt ?? '') / 1000)
  if (!minted?.deviceId || !(expiresAt > 0)) return err('invalid-response')
  const { deviceToken, deviceId, apiBaseUrl } = minted
  return provision(host, { deviceToken, userId, deviceId, apiBaseUrl, expiresAt })
}

/** Gets the host a credential from a new sign-in of the same user. The page keeps its session. */
export async function repairDeviceCredentialFromNonce(
  host: Host,
  { nonce, userId, deviceId }: { nonce: string; userId: string; deviceId: string | null },
): Promise<RepairResult> {
  const answer = await exchangeNativeSession(nonce, deviceId).catch(() => null)
  if (!answer) return err('reauth-required')
  if (answer.device.userId !== userId) return err('account-mismatch')
  if (deviceId !== null && answer.device.deviceId !== deviceId) return err('invalid-response')
  const session = await readSession().catch(() => null)
  if (session?.user.id !== userId) return err('account-mismatch')
  return provision(host, answer.device)
}

async function provision(host: Host, bundle: Parameters<Host['provisionDeviceToken']>[0]): Promise<RepairResult> {
  const result = await host.provisionDeviceToken(bundle).catch(() => null)
  return result?.ok ? ok() : err('provision-failed')
}

/** With whom the user signs in; null when the session came from elsewhere. */
export async function resolveNativeAuthProvider(userId: string): Promise<LoginProvider | null> {
  const user = (await readSession())?.user
  if (user?.id !== userId) return null
  const { provider, providers } = user.app_metadata
  const named: unknown[] = [provider, ...(Array.isArray(providers) ? providers : [])]
  const known = [...named, ...(user.identities ?? []).map(identity => identity.provider)]
  return known.find(name => name === 'google' || name === 'azure') ?? null
}
