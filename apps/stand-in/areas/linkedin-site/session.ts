/*
 * Hands out the two sign-in cookies and reads them back from requests: one vouches for the session
 * by its prefix, the other has to agree with a header that the caller sends along.
 */
import { randomBytes, randomInt } from 'node:crypto'

// The site keeps no sessions: a cookie of the right form is valid, also after a restart.

const TOKEN_PREFIX = 'AQED'
const MAX_AGE_S = 365 * 24 * 60 * 60

export function sessionCookies(): [string, string][] {
  const attributes = `Path=/; Max-Age=${MAX_AGE_S}; Secure; SameSite=None`
  return [
    ['set-cookie', `li_at=${TOKEN_PREFIX}${randomBytes(24).toString('base64url')}; ${attributes}; HttpOnly`],
    ['set-cookie', `JSESSIONID="ajax:${randomInt(1e12, 1e13)}"; ${attributes}`],
  ]
}

export const hasSession = (request: Request) => cookieOf(request, 'li_at')?.startsWith(TOKEN_PREFIX) ?? false

/**
 * The double quotes belong to the cookie's value but not to the header's. A request without the
 * cookie fails.
 */
export const hasCsrfToken = (request: Request) =>
  cookieOf(request, 'JSESSIONID') === `"${request.headers.get('csrf-token')}"`

function cookieOf(request: Request, name: string): string | undefined {
  const cookies = (request.headers.get('cookie') ?? '').split(/;\s*/)
  return cookies.find(cookie => cookie.startsWith(`${name}=`))?.slice(name.length + 1)
}
