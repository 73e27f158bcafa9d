import type { CalendarReceipt } from '@zenqo/contracts/chat/calendar-operation.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { ownedBy, type Queryable, queryRows } from '../../../database/query.ts'
import type { Owner } from '../../../sample/world/owner.ts'

interface NewEvent {
  title: string
  startIso: string
  endIso: string
  guests: string[]
  place?: string | null
  conference?: boolean
  message?: string
}

export type CalendarChange =
  | ({ kind: 'create' } & NewEvent)
  | { kind: 'move'; eventId: string; startIso: string; endIso: string }
  | { kind: 'cancel'; eventId: string }
  | { kind: 'respond'; eventId: string; response: string }

export interface CalendarWork {
  title: string
  change: CalendarChange
  /** A scene can have it end otherwise than well. */
  ending?: 'conference_pending' | 'failed' | 'unresolved' | 'never'
  isReversible?: boolean
  approvalId?: string
}

/** Writes the change, and returns it with the change that reverses it, if one does. Null when the event is gone. */
export async function writeCalendarChange(
  on: Queryable,
  owner: Owner,
  change: CalendarChange,
): Promise<{ receipt: CalendarReceipt; inverse?: CalendarChange } | null> {
  if (change.kind === 'create') return createEvent(on, owner, change)
  const { eventId } = change
  const [event] = await queryRows(
    on,
    sql<{ title: string; response: string | null }>`UPDATE calendar_events e SET updated_at = now()
      WHERE id = ${eventId} AND ${ownedBy(owner, 'e')} AND status <> 'cancelled'
      RETURNING coalesce(title, '') AS title,
        (SELECT response_status FROM calendar_event_attendees WHERE event_id = e.id AND is_self LIMIT 1) AS response`,
  )
  if (!event) return null
  const receipt = { title: event.title, eventLink: linkTo(eventId) }
  switch (change.kind) {
    case 'move':
      await queryRows(
        on,
        sql`UPDATE calendar_events SET start_time = ${change.startIso}, end_time = ${change.endIso} WHERE id = ${eventId}`,
      )
      return { receipt: { ...receipt, outcome: 'updated' } }
    case 'cancel':
      await queryRows(on, sql`DELETE FROM calendar_events WHERE id = ${eventId}`)
      return { receipt: { title: event.title, outcome: 'cancelled' } }
    case 'respond':
      await queryRows(
        on,
        sql`UPDATE calendar_event_attendees SET response_status = ${change.response} WHERE event_id = ${eventId} AND is_self`,
      )
      return {
        receipt: { ...receipt, outcome: 'responded' },
        inverse: { ...change, response: event.response ?? 'needs_action' },
      }
  }
}

const linkTo = (eventId: string) => `https://calendar.postbox.example/event/${eventId}`

async function createEvent(on: Queryable, owner: Owner, event: NewEvent) {
  const { title, startIso, endIso, guests, place = null, conference = false, message } = event
  const eventId = crypto.randomUUID()
  const conferenceUrl = conference ? `https://meet.postbox.example/${eventId.slice(0, 8)}` : null
  const self = owner.work.email
  await queryRows(
    on,
    sql`INSERT INTO calendar_events (id, user_id, workspace_id, connection_id, provider_event_id, title, description, location,
        start_time, end_time, show_as, organizer_email, organizer_contact_id, is_self_organized, conference_url)
      VALUES (${eventId}, ${owner.userId}, ${owner.workspaceId}, ${owner.work.id}, ${eventId.replaceAll('-', '')}, ${title},
        ${message || null}, ${place}, ${startIso}, ${endIso}, 'busy', ${self}, ${owner.contactId}, TRUE, ${conferenceUrl})`,
  )
  await queryRows(
    on,
    sql`INSERT INTO calendar_event_attendees (event_id, workspace_id, email, name, contact_id, response_status, is_organizer, is_self)
      SELECT ${eventId}, ${owner.workspaceId}, address, c.full_name, c.id,
        CASE address WHEN ${self} THEN 'accepted' ELSE 'needs_action' END, address = ${self}, address = ${self}
      FROM unnest(${[...new Set([self, ...guests])]}::text[]) AS address
      LEFT JOIN LATERAL (SELECT id, full_name FROM contacts c WHERE ${ownedBy(owner, 'c')} AND primary_email = address LIMIT 1) c ON TRUE`,
  )
  const receipt: CalendarReceipt = {
    outcome: 'booked',
    title,
    eventLink: linkTo(eventId),
    ...(conferenceUrl && { conferenceUrl }),
  }
  return { receipt, inverse: { kind: 'cancel', eventId } as const }
}
