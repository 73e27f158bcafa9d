import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { readStoredDeviceCredential } from '../shell/credential/stored-credential.ts'
import type { SecretsVault } from '../shell/storage/secrets-vault.ts'

/** The device credential as one operation pins it. */
export interface LocalToolCredential {
  token: string
  userId: string
  fleetDeviceId: string
  apiBaseUrl: string
  /** The credential generation at the time of reading. */
  generation: number
}

/** Null without a readable credential, and for one that another server issued. Never throws. */
export function readMacLocalToolCredential(vault: SecretsVault, generation = 0): LocalToolCredential | null {
  try {
    const stored = readStoredDeviceCredential(vault)
    if (stored?.apiBaseUrl !== API_ORIGIN) return null
    const { deviceToken, userId, deviceId, apiBaseUrl } = stored
    return { token: deviceToken, userId, fleetDeviceId: deviceId, apiBaseUrl, generation }
  } catch {
    return null
  }
}
