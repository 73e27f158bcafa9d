import type { SupportedStorage } from '@supabase/auth-js'
import type { ZenqoDesktop } from '@zenqo/contracts/desktop-bridge.ts'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { sameIdentity } from '@zenqo/contracts/session/session-identity.ts'
import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import { z } from 'zod'
import { rejectedSession } from '../saved-admission.ts'
import { identityFromAccessToken, lifetimeOf } from './access-token.ts'
import { clearLocalSessionCredential, DESKTOP_AUTH_STORAGE_KEY, SessionEntry } from './current-session.ts'

export type SessionVault = Pick<ZenqoDesktop, 'readAuthSession' | 'keepAuthSession'>

const Session = z.looseObject({ access_token: z.string(), expires_at: z.number() })

/**
 * Where the authentication client keeps its session: the tokens in the host's vault, and in the page's storage whose
 * they are. A vault that can't be read makes reading fail, since that is no sign-out.
 */
export function createSessionStorage(vault: SessionVault, time: Pick<Time, 'now'> = systemTime): SupportedStorage {
  /** What the vault holds, as long as the page's storage has this entry. */
  let known: { entry: string; session: string } | null = null

  return {
    async getItem(key) {
      const entry = key === DESKTOP_AUTH_STORAGE_KEY ? localStorage.getItem(key) : null
      const identity = parseJsonAs(SessionEntry, entry)
      if (entry === null || identity === null) return null
      if (known?.entry === entry) return known.session
      const session = await vault.readAuthSession()
      if (session === null || !sameIdentity(entryOf(session), identity)) return null
      known = { entry, session }
      return session
    },
    /** Every session that the client saves has a new token. */
    async setItem(key, text) {
      if (key !== DESKTOP_AUTH_STORAGE_KEY) return
      const session = withLocalExpiry(text, time.now())
      const identity = entryOf(session)
      if (!identity) throw new Error('The session is not of this service')
      // A refresh that was under way when the user signed out must not bring the session back.
      if (identity.sessionId === rejectedSession()) return
      if (!(await vault.keepAuthSession(session))) throw new Error('The session could not be kept')
      if (identity.sessionId === rejectedSession()) return clearLocalSessionCredential()
      const entry = JSON.stringify(identity)
      localStorage.setItem(key, entry)
      known = { entry, session }
    },
    async removeItem(key) {
      if (key === DESKTOP_AUTH_STORAGE_KEY) await clearLocalSessionCredential()
    },
  }
}

function entryOf(text: string): SessionEntry | null {
  const session = parseJsonAs(Session, text)
  const identity = session && identityFromAccessToken(session.access_token)
  return identity && { ...identity, expiresAt: session.expires_at }
}

/**
 * Counts the token's lifetime from now by this computer's clock. If that is wrong, the service's own time of expiry would have
 * the page use a token that the server rejects, or take a new one for expired.
 */
function withLocalExpiry(text: string, now: number): string {
  const session = parseJsonAs(Session, text)
  const lifetime = session && lifetimeOf(session.access_token)
  return lifetime ? JSON.stringify({ ...session, expires_at: Math.floor(now / 1000) + lifetime }) : text
}
