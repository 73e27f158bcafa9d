import { isUuid } from '@zenqo/contracts/fields.ts'
import { idAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { columnsOf, type SelectedRow, sql } from '@zenqo/local-db/schema/sql.ts'
import { calendarEvents } from '@zenqo/local-db/schema/tables/calendar/calendar-events.ts'
import { formatInTz } from '@zenqo/ui/time/zones.ts'
import { allDayTime } from '../../calendar/all-day.ts'
import type { SignalTimelineItem } from '../../feed/signal-timeline.tsx'

const COLUMNS = columnsOf(calendarEvents, ['id', 'title', 'location', 'start_time', 'is_all_day'])
const URL_PATTERN = /^(?:https?:\/\/|www\.)/i

type RequestedEvent = SelectedRow<typeof COLUMNS>

/** The meeting that a link to the page names. The id comes from the address, so it may be anything. */
export function useProfileRequestedEvent(eventId: string | null): RequestedEvent | null {
  const id = isUuid(eventId) ? eventId : null
  const { data } = useRows(
    ({ userId, workspaceId }) =>
      id
        ? sql<RequestedEvent>`
          SELECT ${COLUMNS} FROM calendar_events WHERE id = ${id} AND user_id = ${userId} AND workspace_id = ${workspaceId}`
        : null,
    { acquisitions: idAcquisitions('calendar_events', [id]) },
  )
  return data[0] ?? null
}

/** The first segment of a location, unless that is the link of a call. */
function requestedMeetingPlace(location: string | null): string | null {
  const segments = location?.split(/[,;\n]/).map(segment => segment.trim())
  const place = segments?.find(Boolean)
  return place && !URL_PATTERN.test(place) ? place : null
}

export function requestedMeetingItem(event: RequestedEvent, timezone: string): SignalTimelineItem {
  const start = event.is_all_day ? allDayTime(event.start_time, timezone) : event.start_time
  const time = event.is_all_day ? 'All day' : formatInTz(start, timezone, 'HH:mm')
  return {
    id: `requested-meeting-${event.id}`,
    kind: 'meeting',
    timestamp: start.toISOString(),
    content: (
      <div data-profile-event-id={event.id}>
        <p className="type-row-dense text-ink-1">{event.title?.trim() || 'Meeting'}</p>
        <p className="type-secondary text-ink-3">
          {[time, requestedMeetingPlace(event.location)].filter(Boolean).join(', ')}
        </p>
      </div>
    ),
  }
}
