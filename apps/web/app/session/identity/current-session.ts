import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { SessionIdentity } from '@zenqo/contracts/session/session-identity.ts'
import { z } from 'zod'

/** In the page's storage, which all windows share. */
export const DESKTOP_AUTH_STORAGE_KEY = 'zenqo-desktop-auth'

/** Who is signed in. The tokens are in the host's vault, and count only as long as this names their session. */
export type SessionEntry = z.infer<typeof SessionEntry>
export const SessionEntry = z.object({
  ...SessionIdentity.shape,
  /** Of the access token, in seconds since the Unix epoch. */
  expiresAt: z.number(),
})

/** Null when nobody is signed in. */
export function readCurrentSessionIdentity(): SessionIdentity | null {
  const entry = parseJsonAs(SessionEntry, localStorage.getItem(DESKTOP_AUTH_STORAGE_KEY))
  return entry && { userId: entry.userId, sessionId: entry.sessionId }
}

/** Ends this computer's session in every window. The service is not told. */
export async function clearLocalSessionCredential(): Promise<void> {
  localStorage.removeItem(DESKTOP_AUTH_STORAGE_KEY)
  try {
    await globalThis.zenqoDesktop?.forgetAuthSession()
  } catch (error) {
    // Without the entry, what the vault still holds counts for nothing.
    console.error('[auth] the session stayed in the vault', error)
  }
}
