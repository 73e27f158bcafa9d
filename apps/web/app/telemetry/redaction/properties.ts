import { record } from '@zenqo/contracts/json.ts'
import type { Properties } from '../events/admit-event.ts'
import { browserEventNames } from '../events/log-events.ts'
import { ACTION, APP_VERSION, ERROR_CODE, isCount, SESSION_ID, valid } from '../events/value-rules.ts'
import { safeText, scrubAutocaptureElements, scrubHeatmapData } from './clicks.ts'
import { analyticsCategories, isDroppedKey, PRIVATE_KEY, URL_KEY } from './property-keys.ts'
import { isHostName, REDACTED, redactReferrer, redactTelemetryUrl, SITE_HOSTS } from './urls.ts'

const MAX_USER_AGENT_LENGTH = 1024
const COMPACT_ID = /^(?:[0-9a-f]{32}|[0-9a-hjkmnp-tv-z]{26})$/i
const VERSION = /^\d+(?:\.\d+){0,3}(?:[-+][a-z0-9.-]+)?$/i

function majorVersion(value: unknown) {
  if (isCount(value)) return Math.trunc(value)
  return typeof value === 'string' ? /^(\d{1,6})(?:[._]\d+)*$/.exec(value.trim())?.[1] : undefined
}

const scrubReferrer = (value: unknown) => (typeof value === 'string' ? redactReferrer(value) : undefined)
const isPrintable = (text: string) => [...text].every(character => character >= ' ' && character !== '\x7f')

/** Keys whose value of any type is reduced; undefined leaves the key out. */
const SCRUBBERS = new Map<string, (value: unknown) => unknown>([
  ['$elements', scrubAutocaptureElements],
  ['$el_text', safeText],
  ['$heatmap_data', scrubHeatmapData],
  ['$referrer', scrubReferrer],
  ['$initial_referrer', scrubReferrer],
  ['$browser_version', majorVersion],
  ['$os_version', majorVersion],
  ['$set', value => scrubAnalyticsProperties(record(value) ?? {})],
  ['$set_once', value => scrubAnalyticsProperties(record(value) ?? {})],
])

/** Keys whose text is kept when it has the expected form. */
const KEPT_TEXTS = new Map<string, (text: string) => boolean>([
  ['distinct_id', text => text === '$posthog_cookieless'],
  ['app_version', text => valid(APP_VERSION, text)],
  ['token', text => /^phc_[a-zA-Z0-9]{20,64}$/.test(text)],
  ['event', text => browserEventNames.has(text)],
  ['action', text => valid(ACTION, text)],
  ['error_code', text => valid(ERROR_CODE, text)],
])

/** Returns a new map in which only known shapes survive; every other value reads "<redacted>". */
export function scrubAnalyticsProperties(properties: Properties, { viewport = false } = {}): Properties {
  const scrubbed = Object.entries(properties).map(([key, value]) => {
    const isViewport = viewport && (key === '$viewport_height' || key === '$viewport_width') && isCount(value)
    return [key, isViewport ? Math.round(value) : scrubValue(key, value)]
  })
  return Object.fromEntries(scrubbed.filter(([, value]) => value !== undefined))
}

function scrubValue(key: string, value: unknown): unknown {
  if (isDroppedKey(key)) return undefined
  const scrub = SCRUBBERS.get(key)
  if (scrub) return scrub(value)
  if (typeof value === 'string') return scrubText(key, value)
  const isPlain = value === null || typeof value === 'boolean' || Number.isFinite(value)
  return isPlain && !PRIVATE_KEY.test(key) ? value : REDACTED
}

function scrubText(key: string, text: string): string | undefined {
  if (analyticsCategories.get(key)?.includes(text) || KEPT_TEXTS.get(key)?.(text)) return text
  switch (key) {
    case '$browser':
    case '$os':
      return 'Other'
    case '$host':
      return SITE_HOSTS.includes(text.toLowerCase()) ? text.toLowerCase() : REDACTED
    case '$raw_user_agent':
      return text.length <= MAX_USER_AGENT_LENGTH && isPrintable(text) ? text : undefined
    case '$referring_domain':
      return text === '$direct' || isHostName(text) ? text.toLowerCase() : REDACTED
  }
  if (URL_KEY.test(key)) return redactTelemetryUrl(text)
  if (PRIVATE_KEY.test(key)) return REDACTED
  const isOpaqueId = /(?:^|_)id$/.test(key) && (valid(SESSION_ID, text) || COMPACT_ID.test(text))
  const isVersion = /(?:^|_)version$/.test(key) && VERSION.test(text)
  return isOpaqueId || isVersion ? text : REDACTED
}
