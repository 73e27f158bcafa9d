import { sql } from '@zenqo/local-db/schema/sql.ts'
import { clockText, dayText, localMoment, momentText } from '../../../../sample/world/local-time.ts'
import { asText } from '../../../../sample/world/moments.ts'
import { companyReferences, contactReference, findContacts } from '../lookup/people.ts'
import { type CalendarEvent, eventReference, findEvents } from '../lookup/work.ts'
import { rule } from '../play.ts'
import { counted, listing, plain } from '../wording.ts'
import { describePerson, guestList } from './people.ts'

export const whatIsOn = rule(
  /\bwhat('s| is) on\b|\bmy (calendar|day|meetings|schedule)\b|\bwhat do i have to(day|morrow)/i,
  'Read your calendar',
  async turn => {
    const { now, timezone } = turn
    const daysAhead = /\btomorrow\b/i.test(turn.text) ? 1 : 0
    const start = localMoment(now, timezone, daysAhead)
    const [from, to] = [asText(start), asText(localMoment(now, timezone, daysAhead + 1))]
    // An all-day event is stored from one midnight in UTC to the next, and belongs to that date in every zone.
    const noon = `${new Date(start).toLocaleDateString('sv', { timeZone: timezone })}T12:00:00Z`
    const isThatDay = sql`CASE WHEN e.is_all_day THEN e.start_time <= ${noon} AND e.end_time > ${noon}
    ELSE e.start_time < ${to} AND e.end_time > ${from} END`
    const { events, total } = await turn.tool('get_calendar', { from, to }, 'Reading your calendar', () =>
      findEvents(turn, isThatDay),
    )
    const day = `${daysAhead ? 'tomorrow' : 'today'}, ${dayText(start, timezone)}`
    if (total === 0) return turn.say(`Your calendar is empty ${day}.`)
    const lines = events.map(event => `${hoursOf(event, timezone)}: ${plain(event.title)}${placeOf(event)}`)
    await turn.say(listing(`You have ${counted(total, 'event')} ${day}`, lines, total))
    turn.refer(events.map(eventReference), total)
  },
)

export const prepare = rule(
  /^prep(?:are)?\b(?: me for "(.+)")?/i,
  'Prepare you for the meeting',
  async (turn, title) => {
    const entity = turn.request.pageEntityRef
    if (entity?.kind === 'contact' && /^prep$/i.test(turn.text)) return describePerson(turn, 'this person')
    const upcoming = sql`e.end_time > ${asText(turn.now)} AND NOT e.is_all_day AND (${title}::text IN ('', e.title))`
    const { event, contacts } = await turn.tool(
      'get_meeting_brief',
      {},
      'Reading the meeting and its guests',
      async () => {
        const [event] = (await findEvents(turn, entity?.kind === 'event' ? sql`e.id = ${entity.id}` : upcoming, 1))
          .events
        const isGuest = sql`c.id IN (SELECT contact_id FROM calendar_event_attendees WHERE event_id = ${event?.id ?? null})`
        return { event, ...(await findContacts(turn, isGuest)) }
      },
    )
    if (!event) return turn.say('I found no such meeting in your calendar.')
    const when = event.isAllDay ? dayText(event.startsAt, 'UTC') : momentText(event.startsAt, turn.timezone)
    const paragraphs = [
      `${plain(event.title)} is on ${when}${placeOf(event)}.`,
      event.description && `> ${plain(event.description)}`,
      contacts.length > 0
        ? `Who is invited:\n\n${guestList(contacts, turn.timezone)}`
        : 'None of your contacts is invited.',
    ]
    await turn.say(paragraphs.filter(Boolean).join('\n\n'))
    turn.refer([eventReference(event), ...contacts.map(contactReference), ...companyReferences(contacts)])
  },
)

const placeOf = ({ location }: CalendarEvent) => (location ? ` (${plain(location)})` : '')

const hoursOf = ({ isAllDay, startsAt, endsAt }: CalendarEvent, timezone: string) =>
  isAllDay ? 'All day' : `${clockText(startsAt, timezone)}–${clockText(endsAt, timezone)}`
