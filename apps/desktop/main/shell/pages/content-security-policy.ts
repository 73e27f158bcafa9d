/*
 * Builds the Content-Security-Policy header from a table of directives and their sources. A
 * caller's extra sources are appended to the directive of the same name for that one result; the
 * table stays as it is.
 */
import { API_ORIGIN, API_WWW_ORIGIN, LINKEDIN_MEDIA_DOMAIN, OUTSIDE_HOSTS } from '@zenqo/contracts/deployment.ts'
import { APP_ORIGIN } from '../constants.ts'

const OWN = ["'self'", APP_ORIGIN]
const NONE = ["'none'"]
const MAPS = `https://${OUTSIDE_HOSTS.maps}`

/**
 * `base-uri` and `form-action` do not fall back to `default-src`, so they need entries of their
 * own.
 */
const DIRECTIVES: readonly (readonly [name: string, sources: readonly string[]])[] = [
  ['default-src', OWN],
  ['script-src', [...OWN, "'wasm-unsafe-eval'", `https://${OUTSIDE_HOSTS.mapScripts}`]],
  ['worker-src', [...OWN, 'blob:', MAPS]],
  [
    'connect-src',
    [
      ...OWN,
      API_ORIGIN,
      API_WWW_ORIGIN,
      `https://${OUTSIDE_HOSTS.auth}`,
      `wss://${OUTSIDE_HOSTS.auth}`,
      `https://${OUTSIDE_HOSTS.analytics}`,
      `https://${OUTSIDE_HOSTS.monitoring}`,
      MAPS,
      'data:',
      'blob:',
    ],
  ],
  ['img-src', [...OWN, `https://*.${LINKEDIN_MEDIA_DOMAIN}`, 'https:', 'data:', 'blob:']],
  ['style-src', [...OWN, "'unsafe-inline'", `https://${OUTSIDE_HOSTS.fontStyles}`]],
  ['font-src', [...OWN, 'data:', `https://${OUTSIDE_HOSTS.fontFiles}`]],
  ['media-src', [...OWN, 'blob:']],
  ['frame-src', NONE],
  ['object-src', NONE],
  ['base-uri', NONE],
  ['form-action', NONE],
]

/** What the application's pages may load, and from where. */
export function contentSecurityPolicy(extraSources: Record<string, readonly string[]> = {}): string {
  // Extra `'script-src': ["'unsafe-inline'"]` lands at the end of that directive; a name outside
  // the table is dropped.
  return DIRECTIVES.map(([name, sources]) => [name, ...sources, ...(extraSources[name] ?? [])].join(' ')).join('; ')
}
