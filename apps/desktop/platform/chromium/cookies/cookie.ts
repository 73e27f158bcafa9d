import type { Cookie } from '../../desktop-shell.ts'

/** Reads one "set-cookie" line of an answer; null when it is malformed or meant for another site. */
export function readSetCookie(line: string, url: URL, nowMs: number): Cookie | null {
  const [pair = '', ...attributes] = line.split(';')
  const [name, value] = splitAtEquals(pair)
  const attribute = new Map(attributes.map(splitAtEquals).map(([name, value]) => [name.toLowerCase(), value]))
  if (!name) return null

  const domain = attribute.get('domain')?.replace(/^\./, '').toLowerCase()
  if (domain && (!domain.includes('.') || !isWithin(url.hostname, domain))) return null
  if (attribute.has('secure') && url.protocol !== 'https:') return null
  const path = attribute.get('path')
  const maxAge = Number(attribute.get('max-age') || Number.NaN)
  const expires = Number.isNaN(maxAge) ? Date.parse(attribute.get('expires') ?? '') : nowMs + maxAge * 1000
  return {
    name,
    value,
    domain: domain ? `.${domain}` : url.hostname,
    path: path?.startsWith('/') ? path : url.pathname.slice(0, url.pathname.lastIndexOf('/')) || '/',
    secure: attribute.has('secure'),
    httpOnly: attribute.has('httponly'),
    ...(Number.isNaN(expires) ? {} : { expiresAt: expires / 1000 }),
  }
}

/** Whether a request for this address carries the cookie. */
export function belongsTo(cookie: Cookie, url: URL, nowMs: number): boolean {
  const { domain, path } = cookie
  const matchesHost = domain.startsWith('.') ? isWithin(url.hostname, domain.slice(1)) : url.hostname === domain
  const matchesPath = url.pathname === path || url.pathname.startsWith(path.endsWith('/') ? path : `${path}/`)
  return matchesHost && matchesPath && (!cookie.secure || url.protocol === 'https:') && !isExpired(cookie, nowMs)
}

/** The cookies with these added, each in the place of an earlier one of its name, domain and path. */
export function withCookies(cookies: Cookie[], added: Cookie[], nowMs: number): Cookie[] {
  const byIdentity = new Map([...cookies, ...added].map(cookie => [identity(cookie), cookie]))
  return [...byIdentity.values()].filter(cookie => !isExpired(cookie, nowMs))
}

const identity = ({ name, domain, path }: Cookie) => JSON.stringify([name, domain, path])
const isExpired = ({ expiresAt }: Cookie, nowMs: number) => expiresAt !== undefined && expiresAt * 1000 <= nowMs
const isWithin = (host: string, domain: string) => host === domain || host.endsWith(`.${domain}`)

function splitAtEquals(text: string): [name: string, value: string] {
  const at = text.indexOf('=')
  return at === -1 ? [text.trim(), ''] : [text.slice(0, at).trim(), text.slice(at + 1).trim()]
}
