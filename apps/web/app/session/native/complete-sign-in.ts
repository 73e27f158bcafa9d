import type { ZenqoDesktop } from '@zenqo/contracts/desktop-bridge.ts'
import { getAuthBrowserClient } from '../identity/auth-client.ts'
import { exchangeNativeSession } from './native-session.ts'

export type CredentialHost = Pick<
  ZenqoDesktop,
  'getDeviceCredentialState' | 'getSavedDeviceId' | 'provisionDeviceToken'
>

/** Signs the user in here: the page gets a session, and the host a credential of its own. */
export async function completeSignIn(host: CredentialHost, nonce: string): Promise<void> {
  const credential = await host.getDeviceCredentialState()
  if (credential.kind === 'unavailable') throw new Error('device identity unavailable')
  const deviceId = credential.kind === 'present' ? credential.deviceId : await host.getSavedDeviceId()
  const { accessToken, refreshToken, device } = await exchangeNativeSession(nonce, deviceId)
  const client = await getAuthBrowserClient()
  const { error } = await client.setSession({ access_token: accessToken, refresh_token: refreshToken })
  if (error) throw error
  if (!(await host.provisionDeviceToken(device)).ok) throw new Error('provision failed')
}
