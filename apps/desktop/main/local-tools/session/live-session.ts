import { record } from '@zenqo/contracts/json.ts'
import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import { FETCH_TIMEOUT_MS, type LinkedInHttpPort, SYNTHETIC_STATUS } from '../../linkedin/http-port.ts'
import { parseSelfRealtimeContext } from '../../linkedin/parsing/self.ts'
import { DEFAULT_VOYAGER_PINS as PINS } from '../../linkedin/pins/pins.ts'
import type { LinkedInSessionPort } from '../../linkedin/session/session-port.ts'
import { sha256Hex } from '../../linkedin/sha256.ts'
import { voyagerHeaders } from '../../linkedin/voyager/headers.ts'

/** Separates this hash from any other of the same cookie. Changing it invalidates every stored fingerprint. */
const SESSION_FINGERPRINT_DOMAIN = 'zenqo.local-tool.linkedin-session.v1\0'
const AUTH_COOKIE = 'li_at='

export type CookieSource = Pick<LinkedInSessionPort, 'readCredentials' | 'requestReauth'>
export type RecheckFailure = 'no_session' | 'unavailable' | 'unreadable_identity'
export type SessionFailure = RecheckFailure | 'checkpoint_required'

export interface LiveSession {
  /** Never leaves this device. */
  fingerprint: string
  memberId: string
}

/** Null unless there is exactly one authentication cookie. */
function fingerprintMacLinkedInSession(cookieString: string): string | null {
  const cookies = cookieString
    .split(';')
    .map(cookie => cookie.trim())
    .filter(cookie => cookie.startsWith(AUTH_COOKIE))
  const value = cookies.length === 1 && cookies[0]!.slice(AUTH_COOKIE.length)
  return value ? sha256Hex(SESSION_FINGERPRINT_DOMAIN + value) : null
}

async function readCookies(
  session: CookieSource,
): Promise<Result<{ csrf: string; fingerprint: string }, RecheckFailure>> {
  const credentials = await session.readCredentials()
  if (!credentials.ok) return err(credentials.error.kind === 'no-session' ? 'no_session' : 'unavailable')
  const fingerprint = fingerprintMacLinkedInSession(credentials.data.cookieString)
  return fingerprint ? ok({ csrf: credentials.data.csrf, fingerprint }) : err('no_session')
}

/** Whether the cookie is still the same one. It asks LinkedIn nothing. */
export async function recheckMacLinkedInSession(session: CookieSource, expectedFingerprint: string) {
  const cookies = await readCookies(session)
  if (cookies.ok && cookies.data.fingerprint !== expectedFingerprint) return err('unreadable_identity' as const)
  return cookies
}

/** Asks LinkedIn who is signed in. */
export async function readMacLocalLinkedInSession(
  session: CookieSource,
  http: LinkedInHttpPort,
): Promise<Result<LiveSession, SessionFailure>> {
  const cookies = await readCookies(session)
  if (!cookies.ok) return cookies
  const { csrf, fingerprint } = cookies.data
  const response = await http
    .fetch({ url: PINS.mePath, method: 'GET', headers: voyagerHeaders(PINS, csrf), timeoutMs: FETCH_TIMEOUT_MS })
    .catch(() => null)
  if (response?.status === SYNTHETIC_STATUS.signInWall) {
    session.requestReauth('expired')
    return err('no_session')
  }
  if (response?.status === SYNTHETIC_STATUS.checkpoint) return err('checkpoint_required')
  if (!response?.ok) return err('unavailable')
  const identity = parseSelfRealtimeContext(record(await response.json().catch(() => null)))
  return identity ? ok({ fingerprint, memberId: identity.memberId }) : err('unreadable_identity')
}
