/*
 * Turns a link's text into one of five typed messages, or null. Fixed links are compared or
 * matched whole; those with a query are parsed, their values checked against known lists or
 * patterns, and the link is then rebuilt from these values and compared with the original.
 * Whatever the parser tolerated or skipped, such as an extra parameter or a fragment, makes that
 * comparison fail.
 */
import { AUTH_REJECTION_REASONS, type AuthRejectionReason } from '@zenqo/contracts/desktop/sign-in.ts'
import { NATIVE_OAUTH_PROVIDERS, type NativeOauthProvider } from '@zenqo/contracts/onboarding/providers.ts'

// What other programs, the system's browser before all, may say to the application through a link.

export const DEEP_LINK_SCHEME = 'zenqo'
export const OPEN_LINK = 'zenqo://open'
const AUTH_PREFIX = 'zenqo://auth?'
const OAUTH_PREFIX = 'zenqo://oauth/connected?'
/**
 * Without the "m" flag, "$" matches only at the very end, so a trailing line break is refused as
 * well.
 */
const JOB_CLAIM_LINK = /^zenqo:\/\/jobs\/claim\?token=([A-Za-z0-9_-]{94})$/
const MAX_LINK_LENGTH = 4096
const ATTEMPT_ID = /^[A-Za-z0-9_-]{1,128}$/
const ERROR_CODE = /^[A-Za-z0-9_-]{1,64}$/

export type DeepLink =
  | { kind: 'open' }
  | { kind: 'job-claim'; token: string }
  | { kind: 'session'; nonce: string }
  | { kind: 'refusal'; reason: AuthRejectionReason; attemptId: string }
  | ({ kind: 'oauth'; provider: NativeOauthProvider } & ProviderOutcome)
type ProviderOutcome = { ok: true } | { ok: false; error: string }

/** Null for whatever is not exactly one of the application's own links. */
export function parseDeepLink(link: string): DeepLink | null {
  // Comes first, so that no pattern or query parser runs on an overlong text.
  if (link.length > MAX_LINK_LENGTH) return null
  if (link === OPEN_LINK) return { kind: 'open' }
  const token = JOB_CLAIM_LINK.exec(link)?.[1]
  if (token) return { kind: 'job-claim', token }
  if (link.startsWith(AUTH_PREFIX)) return parseAuthLink(link)
  if (link.startsWith(OAUTH_PREFIX)) return parseOauthLink(link)
  return null
}

function parseAuthLink(link: string): DeepLink | null {
  const query = new URLSearchParams(link.slice(AUTH_PREFIX.length))
  const nonce = query.get('nonce')
  // A link with a nonce is a session or nothing: with an error beside it, it is not read as a
  // refusal. An empty nonce falls through and fails below, since the rebuilt link has none.
  if (nonce) return isExactly(link, AUTH_PREFIX, { nonce }) ? { kind: 'session', nonce } : null
  // `find` returns the list's own entry, which gives the reason its narrow type without a cast.
  const reason = AUTH_REJECTION_REASONS.find(known => known === query.get('error'))
  const attemptId = query.get('attemptId') ?? ''
  if (!reason || !ATTEMPT_ID.test(attemptId)) return null
  return isExactly(link, AUTH_PREFIX, { error: reason, attemptId }) ? { kind: 'refusal', reason, attemptId } : null
}

function parseOauthLink(link: string): DeepLink | null {
  const query = new URLSearchParams(link.slice(OAUTH_PREFIX.length))
  const provider = NATIVE_OAUTH_PROVIDERS.find(known => known === query.get('provider'))
  if (!provider) return null
  // Success is spelled "1" and nothing else; "success=true" goes on to the error branch and ends
  // as null there.
  if (isExactly(link, OAUTH_PREFIX, { provider, success: '1' })) return { kind: 'oauth', provider, ok: true }
  const error = query.get('error') ?? ''
  if (!ERROR_CODE.test(error) || !isExactly(link, OAUTH_PREFIX, { provider, error })) return null
  return { kind: 'oauth', provider, ok: false, error }
}

/** Nothing more, in this order and in the one standard encoding: no second reading of a link is possible. */
function isExactly(link: string, prefix: string, query: Record<string, string>): boolean {
  // Entries keep the order in which the caller wrote them, so that order is part of the link's
  // format. For "nonce=a+b" the parsed value is "a b", the rebuilt pair is "nonce=a%20b", and the
  // link is refused.
  const pairs = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
  return link === prefix + pairs.join('&')
}
