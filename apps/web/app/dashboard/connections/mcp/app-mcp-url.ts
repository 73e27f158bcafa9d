import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { parseUrl } from '@zenqo/contracts/parse-url.ts'

const WEB_DOMAIN = new URL(API_ORIGIN).hostname

type AppMcpUrl = { ok: true; url: string; host: string } | { ok: false; reason: 'empty' | 'own' | 'invalid' }

const cleanHost = (host: string) => host.toLowerCase().replace(/\.$/, '')

/** A server's name in messages. */
export const displayHost = (url: string) => new URL(url).hostname.replace(/^www\./, '')

/** Classifies what the user pasted as another app's MCP address. */
export function appMcpUrl(value: string, appHost = WEB_DOMAIN): AppMcpUrl {
  const text = value.trim()
  if (!text) return { ok: false, reason: 'empty' }
  const url = parseUrl(text.includes('://') ? text : `https://${text}`)
  if (!url) return { ok: false, reason: 'invalid' }
  const host = cleanHost(url.hostname)
  if (`.${host}`.endsWith(`.${WEB_DOMAIN}`) || host === cleanHost(appHost)) return { ok: false, reason: 'own' }
  if (url.protocol !== 'https:' || !host.includes('.') || url.username || url.password || url.hash) {
    return { ok: false, reason: 'invalid' }
  }
  url.hostname = host
  return { ok: true, url: url.href, host: displayHost(url.href) }
}
