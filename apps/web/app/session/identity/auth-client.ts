import { AuthClient, type AuthChangeEvent, type Session } from '@supabase/auth-js'
import { AUTH_ORIGIN, AUTH_PUBLISHABLE_KEY } from '@zenqo/contracts/deployment.ts'
import type { SessionIdentity } from '@zenqo/contracts/session/session-identity.ts'
import type { Stop } from '@zenqo/contracts/time.ts'
import { identityFromAccessToken } from './access-token.ts'
import { DESKTOP_AUTH_STORAGE_KEY } from './current-session.ts'
import { createSessionStorage, type SessionVault } from './session-storage.ts'

const HOST_MISSING: SessionVault = {
  readAuthSession: () => Promise.reject(new Error('This page has no host')),
  keepAuthSession: () => Promise.reject(new Error('This page has no host')),
}

export type AuthBrowserClient = InstanceType<typeof AuthClient>

let client: AuthBrowserClient | null = null

/** The page's one client of the authentication service. It refreshes the access token by itself. */
export function getAuthBrowserClient(): AuthBrowserClient {
  return (client ??= new AuthClient({
    url: `${AUTH_ORIGIN}/auth/v1`,
    headers: { apikey: AUTH_PUBLISHABLE_KEY },
    storageKey: DESKTOP_AUTH_STORAGE_KEY,
    storage: createSessionStorage(globalThis.zenqoDesktop ?? HOST_MISSING),
    persistSession: true,
    autoRefreshToken: true,
    detectSessionInUrl: false,
  }))
}

/** Null when nobody is signed in. It rejects when that can't be told now. */
export async function readSession(): Promise<Session | null> {
  const { data, error } = await getAuthBrowserClient().getSession()
  if (error) throw error
  return data.session
}

/** `revision` changes with every new token. */
export type AuthChange = SessionIdentity & { revision: string }

/** Tells of every sign-in, refresh and sign-out, and who is signed in then. */
export function subscribeSessionAuth(listener: (event: AuthChangeEvent, identity: AuthChange | null) => void): Stop {
  const { data } = getAuthBrowserClient().onAuthStateChange((event, session) => {
    const identity = session && identityFromAccessToken(session.access_token)
    listener(event, identity && { ...identity, revision: String(session.expires_at) })
  })
  return () => data.subscription.unsubscribe()
}
