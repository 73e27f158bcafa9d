import type { AuthChangeEvent, AuthClient, Session } from '@supabase/auth-js'
import { AUTH_ORIGIN, AUTH_PUBLISHABLE_KEY } from '@zenqo/contracts/deployment.ts'
import type { SessionIdentity } from '@zenqo/contracts/session/session-identity.ts'
import { sleep, type Stop, systemTime } from '@zenqo/contracts/time.ts'
import { identityFromAccessToken } from './access-token.ts'
import { createAuthFetch } from './auth-fetch.ts'
import { DESKTOP_AUTH_STORAGE_KEY } from './current-session.ts'
import { createSessionStorage } from './session-storage.ts'

/** How long a token must last to be of use. The client begins to renew it then. */
const EXPIRY_MARGIN_MS = 90_000

/**
 * How long after the start the client is loaded to follow the session. Until then it has no events to report, and would only
 * hold up the first screen.
 */
const FOLLOW_AFTER_MS = 5000

export type AuthBrowserClient = InstanceType<typeof AuthClient>

const noHost = () => Promise.reject(new Error('This page has no host'))
const storage = createSessionStorage({
  readAuthSession: () => globalThis.zenqoDesktop?.readAuthSession() ?? noHost(),
  keepAuthSession: session => globalThis.zenqoDesktop?.keepAuthSession(session) ?? noHost(),
})

let client: Promise<AuthBrowserClient> | null = null

/** The page's one client of the authentication service. It loads when first needed, and then renews the token. */
export function getAuthBrowserClient(): Promise<AuthBrowserClient> {
  return (client ??= import('@supabase/auth-js').then(
    ({ AuthClient }) =>
      new AuthClient({
        url: `${AUTH_ORIGIN}/auth/v1`,
        headers: { apikey: AUTH_PUBLISHABLE_KEY },
        storageKey: DESKTOP_AUTH_STORAGE_KEY,
        storage,
        // Its responses name the user, and must not reach the disk cache.
        fetch: createAuthFetch((input, init) => fetch(input, { ...init, cache: 'no-store' }), systemTime),
        persistSession: true,
        autoRefreshToken: true,
        detectSessionInUrl: false,
      }),
  ))
}

/** Null when nobody is signed in. It rejects when that can't be told now. */
export async function readSession(): Promise<Session | null> {
  const text = await storage.getItem(DESKTOP_AUTH_STORAGE_KEY)
  if (text === null) return null
  const session = JSON.parse(text) as Session
  if ((session.expires_at ?? 0) * 1000 > Date.now() + EXPIRY_MARGIN_MS) return session
  const { data, error } = await (await getAuthBrowserClient()).getSession()
  if (error) throw error
  return data.session
}

/** `revision` changes with every new token. */
export type AuthChange = SessionIdentity & { revision: string }

/** Reports every sign-in, refresh and sign-out, and who is signed in then, from a moment after the start on. */
export function subscribeSessionAuth(listener: (event: AuthChangeEvent, identity: AuthChange | null) => void): Stop {
  const controller = new AbortController()
  const follow = async () => {
    await sleep(systemTime, FOLLOW_AFTER_MS, controller.signal)
    const { data } = (await getAuthBrowserClient()).onAuthStateChange((event, session) => {
      if (controller.signal.aborted) return
      const identity = session && identityFromAccessToken(session.access_token)
      listener(event, identity && { ...identity, revision: String(session.expires_at) })
    })
    controller.signal.addEventListener('abort', () => data.subscription.unsubscribe())
  }
  follow().catch(error => {
    if (!controller.signal.aborted) console.error('[auth] the session is not followed', error)
  })
  return () => controller.abort()
}
