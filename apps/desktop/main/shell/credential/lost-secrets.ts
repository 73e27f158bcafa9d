import { WHATSAPP_AUTH_KEY } from '../../whatsapp/auth/stored-login.ts'
import type { SecretsVault } from '../storage/secrets-vault.ts'
import { AUTH_SESSION_KEY } from './auth-session.ts'
import { DEVICE_IDENTITY_KEY } from './provisioning.ts'
import { DEVICE_CREDENTIAL_KEY } from './stored-credential.ts'

const SECRETS = [DEVICE_CREDENTIAL_KEY, DEVICE_IDENTITY_KEY, AUTH_SESSION_KEY, WHATSAPP_AUTH_KEY]

/** Deletes the secrets that nothing can decrypt any more, which would otherwise block every sign-in. */
export async function discardLostSecrets(vault: SecretsVault, forgetFormerUser: () => Promise<void>): Promise<void> {
  const lost = SECRETS.filter(vault.isLost)
  if (lost.length === 0) return
  // First, since without the secrets nobody can tell whether the next user is the same one.
  await forgetFormerUser()
  lost.forEach(vault.clear)
}
