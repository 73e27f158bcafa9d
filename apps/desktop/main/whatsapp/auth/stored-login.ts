import { z } from 'zod'
import type { SecretsVault } from '../../shell/storage/secrets-vault.ts'
import type { Credentials, JsonTransform } from '../client/runtime.ts'

export const WHATSAPP_AUTH_KEY = 'whatsapp-auth-v1'

/** The client's own data, passed through untouched. */
const opaque = <Shape>() => z.custom<Shape>(value => typeof value === 'object' && value !== null)

const AuthSnapshot = z.object({
  version: z.literal(1),
  userId: z.string(),
  pairingId: z.string(),
  creds: opaque<Credentials>(),
  /** By key type and id. */
  keys: opaque<Record<string, Record<string, unknown>>>(),
})
export type AuthSnapshot = z.infer<typeof AuthSnapshot>

interface StoredLogin {
  userId: string
  pairingId: string
  meJid: string | null
  paired: boolean
}

/** Null for a missing or invalid record. Throws when the vault cannot be read. */
export function readSnapshot(vault: SecretsVault, reviver?: JsonTransform): AuthSnapshot | null {
  const text = vault.get(WHATSAPP_AUTH_KEY)
  if (text === null) return null
  try {
    return AuthSnapshot.parse(JSON.parse(text, reviver))
  } catch {
    return null
  }
}

/** Tells who is paired without loading the client. */
export function readStoredLogin(vault: SecretsVault): StoredLogin | null {
  const snapshot = readSnapshot(vault)
  if (!snapshot) return null
  const { userId, pairingId, creds } = snapshot
  const meJid = hasLinkedDevice(creds) ? creds.me.id : null
  return { userId, pairingId, meJid, paired: meJid !== null }
}

export const clearStoredLogin = (vault: SecretsVault) => vault.clear(WHATSAPP_AUTH_KEY)

/** Names the pairing whose login went with another user's sign-in, until the server knows that it has ended. */
export const endedPairingKey = (userId: string) => `whatsapp-ended-${userId}`

/** Asking for a phone code already puts an address into the credentials, before the phone has accepted anything. */
const isPairingCodePlaceholder = (creds: Credentials) => typeof creds.pairingCode === 'string' && !creds.account

export const hasLinkedDevice = (creds: Credentials): creds is Credentials & { me: { id: string } } =>
  typeof creds.me?.id === 'string' && creds.me.id !== '' && !isPairingCodePlaceholder(creds)

/** Without this the next socket would try to log in as a device that was never linked. */
export function clearPairingCodePlaceholder(creds: Credentials): boolean {
  if (!isPairingCodePlaceholder(creds)) return false
  delete creds.me
  delete creds.pairingCode
  return true
}
