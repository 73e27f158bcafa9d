/*
 * Decides whether a browser event may leave, and cuts it down to listed properties. The route, the
 * audience verdict, the click rules and the event table can each turn it into null. What passes
 * gets its page-derived fields merged in, is filtered by key, loses values that carry a UUID, and
 * is scrubbed last. The fields added here go through the same key lists, so a new one must be
 * listed too.
 */
import { admitEnvelope, isAdmitted, type Properties } from '../events/admit-event.ts'
import { DEVICE_EVENTS, PRODUCT_EVENTS } from '../events/product-events.ts'
import { APP_VERSION, valid } from '../events/value-rules.ts'
import { browserSurface, clicksAllowedHere, currentRoute, type Place } from '../place.ts'
import { scrubAnalyticsProperties } from '../redaction/properties.ts'
import { type Audience, verdictOf } from './audience.ts'

const BASE_KEYS = [
  'token',
  'distinct_id',
  '$process_person_profile',
  '$cookieless_mode',
  '$lib',
  '$lib_version',
  '$raw_user_agent',
  '$host',
  '$current_url',
  '$pathname',
  '$browser',
  '$browser_version',
  '$os',
  '$os_version',
  '$device_type',
  '$referrer',
  '$referring_domain',
  '$session_id',
  '$geoip_disable',
  'surface',
  'member_kind',
]
/**
 * Makes ten keys: `last_scroll`, for instance, gives `$prev_pageview_last_scroll` and
 * `$prev_pageview_last_scroll_percentage`.
 */
const SCROLL_KEYS = [
  'pathname',
  'duration',
  ...['last_scroll', 'max_scroll', 'last_content', 'max_content'].flatMap(key => [key, `${key}_percentage`]),
].map(key => `$prev_pageview_${key}`)
const WEB_VITALS_KEYS = ['CLS', 'FCP', 'INP', 'LCP', 'TTFB'].map(metric => `$web_vitals_${metric}_value`)

const EVENT_KEYS = new Map([
  ['$pageview', SCROLL_KEYS],
  ['$pageleave', SCROLL_KEYS],
  ['$web_vitals', WEB_VITALS_KEYS],
  ['$autocapture', ['$event_type', '$ce_version', '$elements', '$el_text', '$external_click_url']],
  ['$$heatmap', ['$heatmap_data', '$viewport_width', '$viewport_height']],
])
/** Each with the property without which it says nothing. */
const PUBLIC_ONLY_EVENTS = new Map([
  ['$autocapture', '$elements'],
  ['$$heatmap', '$heatmap_data'],
])
/**
 * Unanchored, so it finds an id inside a longer text such as a path. The hyphens are optional, so
 * 32 hex digits in a row match too.
 */
const UUID = /[0-9a-f]{8}-?(?:[0-9a-f]{4}-?){3}[0-9a-f]{12}/i

interface ClientEvent {
  event: string
  properties: Properties
  $set?: unknown
  $set_once?: unknown
}

/** The before-send hook. It decides again at sending time, since the client makes events of its own; null drops one. */
export function shapeBrowserEvent<Event extends ClientEvent>(
  captured: Event,
  { place, audience, appVersion }: { place: Place; audience: Audience; appVersion: unknown },
): Omit<Event, '$set' | '$set_once'> | null {
  const { $set: _, $set_once: __, ...event } = captured
  const name = event.event
  const route = currentRoute(place)
  const isSignedIn = route === 'signed_in'
  const clickKey = PUBLIC_ONLY_EVENTS.get(name)
  if (route === 'none' || verdictOf(audience, isSignedIn) !== 'send') return null
  if (clickKey && !clicksAllowedHere(place)) return null
  // On a public route the verdict looks only at `allowsVisitor`, so device events need their own
  // check of the member state.
  if (DEVICE_EVENTS.includes(name) && audience.member !== 'sending') return null
  const surface = browserSurface(place.href)
  // On a public route no member kind is passed, so a member-only event is refused here as
  // `not_a_member`, without a warning.
  if (!isAdmitted(admitEnvelope('browser', name, surface, isSignedIn ? 'member' : undefined))) return null

  // The fields after the spread win over whatever the client set under the same names. An
  // `appVersion` that breaks its rule adds nothing.
  const listed = keepListedBrowserKeys(name, {
    ...event.properties,
    surface,
    ...(valid(APP_VERSION, appVersion) && { app_version: appVersion }),
    ...(isSignedIn && { member_kind: 'member' }),
    $geoip_disable: true,
    $process_person_profile: false,
  })
  const properties = scrubAnalyticsProperties(listed, { viewport: name === '$$heatmap' })
  // Filtering or scrubbing may have taken away the one property that gives a click or heatmap
  // event its meaning; the event is then dropped whole.
  return clickKey && !properties[clickKey] ? null : { ...event, properties }
}

function keepListedBrowserKeys(name: string, properties: Properties): Properties {
  const isListed = (key: string) =>
    BASE_KEYS.includes(key) || EVENT_KEYS.get(name)?.includes(key) || PRODUCT_EVENTS.get(name)?.props.has(key)
  // `$session_id` is a UUID by its own rule, so without the exception it would always be filtered
  // out.
  return Object.fromEntries(
    Object.entries(properties).filter(
      ([key, value]) => isListed(key) && (key === '$session_id' || !carriesUuid(value)),
    ),
  )
}

/**
 * Searches arrays and nested objects. One id deep inside `$elements` removes that whole property,
 * and with it the `$autocapture` event.
 */
function carriesUuid(value: unknown): boolean {
  if (typeof value === 'string') return UUID.test(value)
  return typeof value === 'object' && value !== null && Object.values(value).some(carriesUuid)
}
