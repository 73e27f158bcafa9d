import { LINKEDIN_ORIGIN } from '@zenqo/contracts/linkedin/addresses.ts'
import { parseUrl } from '@zenqo/contracts/parse-url.ts'
import type { ContactTouch } from '@zenqo/local-db/display/person-events.ts'
import { parseDbTimestamp } from '@zenqo/ui/time/parse-db-timestamp.ts'
import { getDateKeyInTz } from '@zenqo/ui/time/zones.ts'

const MAX_SNIPPET_LENGTH = 300
const MESSAGE_LINKS = {
  whatsapp: { origin: 'https://wa.me', path: /^\/\d{7,15}$/ },
  linkedin: { origin: LINKEDIN_ORIGIN, path: /^\/messaging\/thread\/[^/]+\/?$/ },
}

type MessageChannel = keyof typeof MESSAGE_LINKS

export type TouchEvent = { id: string; timestamp: string } & (
  | { type: 'meeting'; title: string | null; eventId: string | null }
  | { type: 'met_in_person'; eventName: string | null }
  | { type: MessageChannel; count: number; snippet: string | null; href: string | null }
)

/** Meetings and encounters one by one; messages as one event for each channel and local day. Mail is read elsewhere. */
export function buildTouchTimeline(touches: readonly ContactTouch[], timezone = 'UTC'): TouchEvent[] {
  const events: TouchEvent[] = []
  const days = new Map<string, { type: MessageChannel; count: number; timestamp: string; latest: ContactTouch }>()
  for (const touch of touches) {
    const at = parseDbTimestamp(touch.occurredAt)
    if (!at) continue
    const { id, channel, sourceType } = touch
    const timestamp = at.toISOString()
    if (channel === 'whatsapp' || (channel === 'linkedin' && detail(touch, 'messageUrn') !== null)) {
      const key = `${channel}-${getDateKeyInTz(at, timezone)}`
      const day = days.get(key)
      const isLatest = !day || timestamp > day.timestamp || (timestamp === day.timestamp && id > day.latest.id)
      const count = (day?.count ?? 0) + 1
      if (isLatest) days.set(key, { type: channel, count, timestamp, latest: touch })
      else days.set(key, { ...day, count })
    } else if (channel === 'calendar') {
      const eventId = sourceType === 'calendar_events' ? touch.sourceId : null
      events.push({ id: `meeting-${id}`, type: 'meeting', timestamp, title: detail(touch, 'title'), eventId })
    } else if (channel === 'manual' && sourceType === 'irl_capture') {
      const eventName = detail(touch, 'eventName')?.trim() || null
      events.push({ id: `met-${id}`, type: 'met_in_person', timestamp, eventName })
    }
  }
  for (const [id, { latest, ...day }] of days) {
    const href = messageTimelineHref(day.type, detail(latest, 'href'))
    events.push({ id, ...day, snippet: firstLine(detail(latest, 'snippet')), href })
  }
  return events
}

function detail({ metadata }: ContactTouch, name: string): string | null {
  const value = metadata?.[name]
  return typeof value === 'string' ? value : null
}

const firstLine = (text: string | null) => text?.trim().split('\n')[0]?.trim().slice(0, MAX_SNIPPET_LENGTH) || null

/** Accepts only the address of a conversation on the channel's own site. */
export function messageTimelineHref(channel: MessageChannel, value: string | null): string | null {
  const url = parseUrl(value)
  const { origin, path } = MESSAGE_LINKS[channel]
  return url?.origin === origin && !url.username && !url.password && path.test(url.pathname) ? url.href : null
}
