import { parseUrl } from '@zenqo/contracts/parse-url.ts'
import { redactCredentialText } from '@zenqo/local-db/engine/logging/redact-text.ts'
import { DESKTOP_HOST, isDesktopUrl, WEB_HOSTS } from '../place.ts'

export const REDACTED = '<redacted>'
export const SITE_HOSTS = [...WEB_HOSTS, DESKTOP_HOST]

/** Relative references are resolved against it. */
const PLACEHOLDER = new URL('https://relative.invalid')
const APPLICATION_HOSTS = [...SITE_HOSTS, PLACEHOLDER.hostname]

const SECTION =
  /^\/(?:dashboard\/)?(?:home|inbox|feed|network|groups|profile|companies|reminders|files|chat|settings)(?=\/|$)/
const KEPT_PATHS = [
  /^\/(?:dashboard\/)?settings\/(?:connections|vault|account|profile|notifications|billing|security|appearance|privacy)$/,
  /^\/(?:login|privacy|terms|app|beta|auth\/complete)$/,
  /^\/(?:assets|static)\/[\w./-]+\.js(?::\d+:\d+)?$/,
]
const HOST_NAME = /^(?=.{1,253}$)(?:[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?\.)+[a-z]{2,63}$/i

export const isHostName = (text: string) => HOST_NAME.test(text)
const isWebUrl = ({ protocol }: URL) => protocol === 'http:' || protocol === 'https:'

/** Reduces a URL to its origin and the shape of its route. */
export function redactTelemetryUrl(text: string): string {
  const url = parseUrl(text, PLACEHOLDER.href)
  if (!url || !(isWebUrl(url) || isDesktopUrl(url))) return REDACTED
  const path = APPLICATION_HOSTS.includes(url.hostname) ? routeShape(url.pathname) : '/'
  return redactCredentialText(url.origin === PLACEHOLDER.origin ? path : `${url.protocol}//${url.host}${path}`)
}

function routeShape(path: string) {
  if (KEPT_PATHS.some(pattern => pattern.test(path))) return path
  const [section] = SECTION.exec(path) ?? []
  if (!section) return '/'
  return path === section ? section : `${section}/:id`
}

export function redactReferrer(text: string): string {
  if (text === '$direct') return text
  const url = parseUrl(text)
  if (url && isDesktopUrl(url)) return `app://${DESKTOP_HOST}`
  return url && isWebUrl(url) && isHostName(url.hostname) ? `${url.protocol}//${url.hostname}` : REDACTED
}

const FRAME = /^(?:\s*at (?:[\w.$<>]+\s+\()?|[\w.$<>]*@)(?:https?:\/\/|app:\/\/zenqo\/)/
const LOCATION = /(?:https?:\/\/|app:\/\/zenqo\/)[^\s)]*/g

/** Keeps the frames of a stack and drops its message. */
export const redactStack = (text: string): string =>
  text
    .split('\n')
    .filter(line => FRAME.test(line))
    .map(line => line.replace(LOCATION, redactTelemetryUrl))
    .join('\n')
