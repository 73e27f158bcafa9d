import { idAcquisitions, relatedAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useQueryAcquisitions } from '@zenqo/hooks/live-read/use-query-acquisitions.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { isAllDayOn } from '../all-day.ts'

export interface CalendarDayEvent {
  id: string
  title: string | null
  startTime: Date
  endTime: Date
  isAllDay: boolean
  location: string | null
  conferenceUrl: string | null
  /** Without the user. */
  attendeeCount: number
  /** Of the attendee whom the user has been out of touch with longest. */
  lastTouchAt: Date | null
  contactIds: string[]
}

const eventsSql = ({ userId, workspaceId }: AccountScope, since: string, until: string) => sql<CalendarDayEvent>`
  SELECT e.id, e.title, e.start_time AS "startTime", e.end_time AS "endTime", e.is_all_day AS "isAllDay", e.location,
    e.conference_url AS "conferenceUrl", count(a.id)::int AS "attendeeCount", min(c.last_touch_at) AS "lastTouchAt",
    COALESCE(jsonb_agg(DISTINCT a.contact_id) FILTER (WHERE a.contact_id IS NOT NULL), '[]') AS "contactIds"
  FROM calendar_events AS e
  LEFT JOIN calendar_event_attendees AS a ON a.event_id = e.id AND a.workspace_id = e.workspace_id AND NOT a.is_self
  LEFT JOIN contacts AS c ON c.id = a.contact_id AND c.user_id = e.user_id AND c.workspace_id = e.workspace_id
  WHERE e.user_id = ${userId} AND e.workspace_id = ${workspaceId} AND e.end_time > ${since} AND e.start_time < ${until}
    AND e.status NOT IN ('cancelled', 'declined')
  GROUP BY e.id ORDER BY e.start_time, e.id`

/** The events that overlap a day of the device's calendar, and the all-day events of that date. */
export function useCalendarPanelData(date: Date) {
  const midnight = (days: number) => new Date(date.getFullYear(), date.getMonth(), date.getDate() + days).toISOString()
  const [since, until] = [midnight(0), midnight(1)]
  const { timezone } = useTimezone()
  const { data, isLoading } = useRows(scope => eventsSql(scope, since, until), {
    acquisitions: [{ table: 'calendar_events', acquisition: { kind: 'window', since, until } }],
  })
  const events = data.filter(event => !event.isAllDay || isAllDayOn(date, event, timezone))
  const eventIds = events.map(({ id }) => id)
  const contactIds = events.flatMap(event => event.contactIds)
  useQueryAcquisitions(relatedAcquisitions('calendar_event_attendees', 'event_id', eventIds))
  useQueryAcquisitions(idAcquisitions('contacts', contactIds))
  return { events, loading: isLoading }
}
