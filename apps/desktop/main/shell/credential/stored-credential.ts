import { type DeviceCredentialState, ProvisionBundle } from '@zenqo/contracts/desktop/device-credential.ts'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { z } from 'zod'
import type { SecretsVault } from '../storage/secrets-vault.ts'

export const DEVICE_CREDENTIAL_KEY = 'device-credential-v1'

const StoredCredentialSchema = z.strictObject({ version: z.literal(1), ...ProvisionBundle.shape })

/** What lets the host act for the signed-in user without the page. */
export type StoredCredential = z.infer<typeof StoredCredentialSchema>

/** Null when there is no credential, or a malformed one. Throws when the vault cannot be read. */
export function readStoredDeviceCredential(vault: SecretsVault): StoredCredential | null {
  return parseJsonAs(StoredCredentialSchema, vault.get(DEVICE_CREDENTIAL_KEY))
}

export function inspectStoredDeviceCredential(vault: SecretsVault): DeviceCredentialState {
  try {
    const text = vault.get(DEVICE_CREDENTIAL_KEY)
    if (text === null) return { kind: 'absent' }
    const credential = parseJsonAs(StoredCredentialSchema, text)
    return credential
      ? { kind: 'present', userId: credential.userId, deviceId: credential.deviceId }
      : { kind: 'unavailable' }
  } catch {
    return { kind: 'unavailable' }
  }
}
