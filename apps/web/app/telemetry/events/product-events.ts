/*
 * Holds the table of admitted events: who may send each, whose events they are, and which values
 * their properties may take. The name lists feed the value rules through `oneOf`, and some of them
 * the exported types as well. `admitEvent` refuses what it does not find here, so a new event or
 * property has to be entered first. `shape-event.ts` reads the same table to choose which
 * properties of a browser event to keep.
 */
import {
  ACTION,
  APP_VERSION,
  BOOLEAN,
  COUNT,
  ERROR_CODE,
  oneOf,
  SESSION_ID,
  URL_TEXT,
  type ValueRule,
} from './value-rules.ts'

/**
 * `admit-event.ts` checks the surface for every event, so the specs below do not repeat it.
 */
export const SURFACES = ['web', 'mac', 'ios', 'extension', 'imessage', 'call'] as const
/**
 * A screen absent from this list makes `admitEvent` refuse the view with `unlisted_value:screen`.
 */
export const SCREENS = [
  'home',
  'inbox',
  'thread',
  'people',
  'profile',
  'company',
  'groups',
  'reminders',
  'feed',
  'files',
  'chat',
  'vault',
  'settings',
] as const
export const SIGN_IN_METHODS = ['google', 'microsoft', 'apple', 'linkedin', 'email', 'phone', 'other'] as const
export const DOWNLOAD_TARGETS = ['mac', 'ios', 'extension'] as const
export const CLIENT_PLATFORMS = ['web', 'mac', 'ios'] as const
const CONNECTION_KINDS = ['mail', 'calendar', 'linkedin', 'imessage', 'extension'] as const
const ASK_FAIL_REASONS = ['errored', 'aborted', 'unanswered'] as const
const FEEDBACK_SCORES = ['up', 'down'] as const
const LAUNCH_KINDS = ['first_draw', 'optimized_first_draw', 'resume'] as const

/**
 * Derived from the list, so adding a screen there widens the type as well.
 */
export type Screen = (typeof SCREENS)[number]
export type Sender = 'server' | 'browser'
type Rules = Readonly<Record<string, ValueRule>>

export interface EventSpec {
  /**
   * `both` occurs only in the table; a caller of `admitEvent` names itself as `server` or
   * `browser`.
   */
  sender: Sender | 'both'
  /**
   * `member` demands a `member_kind` of `member`, while `anyone` also accepts an event without
   * one.
   */
  audience: 'member' | 'anyone'
  /** Every property is optional. */
  props: ReadonlyMap<string, ValueRule>
}

/**
 * The first call fixes sender and audience, the second takes the property rules. Without rules,
 * `admitEvent` accepts only `surface` and `member_kind`. The `Map` keeps inherited names such as
 * `constructor` from passing as properties.
 */
const shape =
  (sender: EventSpec['sender'], audience: EventSpec['audience']) =>
  (props: Rules = {}): EventSpec => ({ sender, audience, props: new Map(Object.entries(props)) })
const serverEvent = shape('server', 'member')
const deviceEvent = shape('both', 'member')
/**
 * The browser alone may send these; from the server, `$pageview` would be refused as
 * `wrong_sender`.
 */
const siteEvent = shape('browser', 'anyone')

/**
 * These fields describe a client, yet the events that spread them are admitted from the server
 * only.
 */
const clientFields = { app_version: APP_VERSION, app_build: COUNT, platform: oneOf(CLIENT_PLATFORMS) }
const method = oneOf(SIGN_IN_METHODS)
const kind = oneOf(CONNECTION_KINDS)

/** Every event that analytics admit. Those beginning with "$" are the analytics client's own. */
export const PRODUCT_EVENTS: ReadonlyMap<string, EventSpec> = new Map(
  Object.entries({
    'qiro:ask_submit': serverEvent(),
    'qiro:answer_send': serverEvent(),
    'qiro:ask_fail': serverEvent({ reason: oneOf(ASK_FAIL_REASONS) }),
    'qiro:feedback_submit': serverEvent({ score: oneOf(FEEDBACK_SCORES) }),
    'account:member_create': serverEvent(),
    'account:signin_end': serverEvent({ method, is_new: BOOLEAN }),
    'account:signin_start': siteEvent({ method }),
    'connection:account_add': serverEvent({ kind }),
    'connection:account_remove': serverEvent({ kind }),
    'connection:first_sync_end': serverEvent({ kind, duration_ms: COUNT }),
    'reminder:item_create': serverEvent({ has_due_date: BOOLEAN }),
    'reminder:item_end': serverEvent(),
    'people:group_create': serverEvent(),
    'app:session_start': deviceEvent({ $session_id: SESSION_ID, app_version: APP_VERSION }),
    'app:screen_view': deviceEvent({ screen: oneOf(SCREENS), $session_id: SESSION_ID }),
    'site:download_click': siteEvent({ target: oneOf(DOWNLOAD_TARGETS) }),
    'site:signin_click': siteEvent(),
    $pageview: siteEvent({ $current_url: URL_TEXT, $pathname: URL_TEXT }),
    $pageleave: siteEvent(),
    $web_vitals: siteEvent(),
    $autocapture: siteEvent(),
    $$heatmap: siteEvent(),
    'client.action.failed': serverEvent({ ...clientFields, action: ACTION, error_code: ERROR_CODE }),
    'client.launch.measured': serverEvent({
      ...clientFields,
      launch_kind: oneOf(LAUNCH_KINDS),
      launch_ms: COUNT,
      count: COUNT,
    }),
    'client.hang.reported': serverEvent({ ...clientFields, hang_ms: COUNT, count: COUNT }),
  }),
)

/** Sent only while the server allows device events for the member. */
export const DEVICE_EVENTS = ['app:session_start', 'app:screen_view']
