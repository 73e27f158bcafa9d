import { MEMBER_KINDS } from '@zenqo/contracts/telemetry-audience.ts'
import { CLIENT_PLATFORMS, DOWNLOAD_TARGETS, SCREENS, SIGN_IN_METHODS } from '../events/product-events.ts'

/** Keys whose text survives only when it is listed. */
export const analyticsCategories = new Map<string, readonly unknown[]>(
  Object.entries({
    name: ['CLS', 'FCP', 'INP', 'LCP', 'TTFB'],
    rating: ['good', 'needs-improvement', 'poor'],
    provider: ['google', 'gmail', 'microsoft', 'outlook', 'apple', 'linkedin', 'whatsapp', 'email'],
    channel: [
      'web',
      'mac',
      'ios',
      'android',
      'imessage',
      'sms',
      'call',
      'extension',
      'whatsapp',
      'linkedin',
      'slack',
      'mail',
    ],
    surface: ['web', 'mac', 'ios', 'android', 'imessage', 'call', 'extension'],
    active_view: ['important', 'needs-you', 'needs_you', 'calendar', 'other', 'drafts', 'sent', 'archive', 'all'],
    stage: ['bootstrap', 'migrate', 'open'],
    bootKind: ['warm', 'cold', 'error'],
    at: ['writing'],
    service: ['iMessage', 'SMS', 'imessage', 'sms'],
    $os: ['Windows', 'Windows Phone', 'Mac OS X', 'iOS', 'Android', 'Linux', 'Chrome OS'],
    $browser: ['Chrome', 'Safari', 'Mobile Safari', 'Firefox', 'Microsoft Edge', 'Opera', 'Samsung Internet', 'WebKit'],
    $device_type: ['Desktop', 'Mobile', 'Tablet'],
    $event_type: ['click'],
    $lib: ['web', 'posthog-js', 'posthog-node'],
    platform: CLIENT_PLATFORMS,
    screen: SCREENS,
    target: DOWNLOAD_TARGETS,
    method: SIGN_IN_METHODS,
    member_kind: MEMBER_KINDS,
  }),
)

const droppedAnalyticsKeys = [
  '$screen_height',
  '$screen_width',
  '$viewport_height',
  '$viewport_width',
  '$device_id',
  '$timezone',
  '$timezone_offset',
  '$elements_chain',
  '$element_selectors',
]
const GEOIP_KEY = /^\$(?:initial_)?geoip_/
const CAMPAIGN_KEY =
  /^\$?(?:initial_)?(?:utm_\w+|[a-z]*clid|msclkid|gad_source|gbraid|wbraid|li_fat_id|igshid|mc_[ce]id|_kx|epik|hsa_[a-z]+|_hsenc|_hsmi|mkt_tok|ref|referral_code|sccid|rdt_cid)$/i

/** What describes a device, a place or a campaign. */
export const isDroppedKey = (key: string) =>
  droppedAnalyticsKeys.includes(key) || (GEOIP_KEY.test(key) && key !== '$geoip_disable') || CAMPAIGN_KEY.test(key)

export const URL_KEY =
  /^(?:\$?(?:initial_)?(?:current_url|pathname)|\$prev_pageview_pathname|\$external_click_url|entry_path)$/
export const PRIVATE_KEY = /email|subject|body|content|address|phone|prompt|input|output|text|title|name/i
