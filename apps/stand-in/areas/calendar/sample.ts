import { calendarEventAttendees, calendarEvents } from '@zenqo/local-db/schema/tables/calendar/calendar-events.ts'
import { rowsOf, type TableRows } from '../../sample/table-rows.ts'
import type { Meeting } from '../../sample/world/meetings.ts'
import { asText, DAY_MS } from '../../sample/world/moments.ts'
import type { Owner } from '../../sample/world/owner.ts'
import { createRandom } from '../../sample/world/random.ts'
import { defineSample } from '../../sample/world/world.ts'
import { specialMeetingRows } from './special-days.ts'

function* calendarRows(owner: Owner, meetings: readonly Meeting[]): Generator<TableRows> {
  yield rowsOf(
    calendarEvents,
    meetings.map(meeting => ({
      id: meeting.id,
      user_id: owner.userId,
      workspace_id: owner.workspaceId,
      connection_id: owner.work.id,
      provider_event_id: meeting.id.replaceAll('-', ''),
      provider_calendar_id: owner.work.email,
      ical_uid: `${meeting.id}@postbox.example`,
      recurring_event_id: meeting.seriesId,
      is_recurring: meeting.seriesId !== null,
      title: meeting.title,
      description: meeting.description,
      location: meeting.place,
      start_time: asText(meeting.startsAt),
      end_time: asText(meeting.endsAt),
      timezone: owner.place.timezone,
      show_as: 'busy',
      organizer_email: owner.work.email,
      organizer_contact_id: owner.contactId,
      is_self_organized: true,
      conference_url: meeting.isOnline ? `https://meet.postbox.example/${meeting.id.slice(0, 8)}` : null,
      conference_type: meeting.isOnline ? 'video call' : null,
      created_at: asText(meeting.startsAt - 45 * DAY_MS),
      updated_at: asText(meeting.startsAt - 45 * DAY_MS),
    })),
  )
  yield rowsOf(
    calendarEventAttendees,
    meetings.flatMap(meeting => {
      const random = createRandom(meeting.id)
      const common = {
        event_id: meeting.id,
        workspace_id: owner.workspaceId,
        created_at: asText(meeting.startsAt - 45 * DAY_MS),
      }
      return [
        {
          ...common,
          id: random.uuid(),
          email: owner.work.email,
          name: owner.name,
          contact_id: owner.contactId,
          response_status: 'accepted',
          is_organizer: true,
          is_self: true,
        },
        ...meeting.guests.map(guest => ({
          ...common,
          id: random.uuid(),
          email: guest.email,
          name: guest.name,
          contact_id: guest.id,
          response_status: meeting.answers[guest.id]!,
        })),
      ]
    }),
  )
}

export default defineSample(world => [...calendarRows(world.owner, world.meetings), ...specialMeetingRows(world)])
