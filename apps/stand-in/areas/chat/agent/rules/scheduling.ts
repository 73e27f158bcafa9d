/*
 * Answers requests to find a meeting time and to book one. Finding a time resolves the named
 * contact, reads the free starts of the calendar and shows the first few as slots. Booking turns
 * the phrase back into a start and records a proposal, which takes effect only once the user
 * confirms it. Meetings and blocked time share one builder, which passes the effect and its
 * preview on to the approval records.
 */
import type { ChatActionKey } from '@zenqo/contracts/chat/action-catalogue.ts'
import type { SlotsResult } from '@zenqo/contracts/chat/tool-results.ts'
import { asText } from '../../../../sample/world/moments.ts'
import { type Effect, fieldsPreview, propose } from '../../../actions/approval-records.ts'
import type { CalendarWork } from '../../../actions/calendar/calendar-change.ts'
import { type Contact, contactReference, findOne } from '../lookup/people.ts'
import { findFreeStarts, SLOT_MS, slotOf, startOfPhrase, zonedText } from '../lookup/slots.ts'
import { rule } from '../play.ts'
import type { LiveTurn } from '../turn.ts'
import { plain } from '../wording.ts'

const OFFERED = 6

export const findTime = rule(
  /^find (?:a )?times? (?:to meet |for a call )?with (.+)/i,
  'Find a free half hour',
  async (turn, name) => {
    const contact = await findOne(turn, name)
    // Without a contact the rule ends here and adds no words of its own.
    if (!contact) return
    const { slots } = await turn.tool(
      'find_slots',
      { contactId: contact.id },
      'Looking for free time',
      async (): Promise<SlotsResult> => ({
        slots: (await findFreeStarts(turn)).slice(0, OFFERED).map(start => slotOf(start, turn.timezone)),
        counterpartyName: contact.fullName,
        caveats: [{ detail: 'Only your own calendar was checked.' }],
      }),
    )
    const who = plain(contact.fullName)
    await turn.say(
      slots.length > 0
        ? `You are free at these times. Pick one to meet ${who}.`
        : `I found no free time for ${who} in the next two weeks.`,
    )
    turn.refer([contactReference(contact)])
  },
)

/** What a click on a slot sends. */
export const book = rule<LiveTurn>(
  /^book (.+?)(?:(?<=:\d\d) \((\S+)\))?(?: with (.+))?$/i,
  'Propose the booking',
  async (asked, phrase, timezone, name) => {
    // A zone in brackets replaces the turn's own for this booking, in a copy, so the phrase is
    // read and the preview written in the same zone. The pattern takes the brackets only right
    // after a colon and two digits, as in “10:00 (Europe/Paris)”.
    const turn = timezone ? { ...asked, timezone } : asked
    const start = startOfPhrase(turn, phrase)
    if (!start)
      return turn.say('I can book only a time that I have offered. Ask me to “find a time with” someone first.')
    const guest = name ? await findOne(turn, name) : undefined
    // The strict comparison matters: undefined means that no name was given, which goes on to
    // block time, while null means that a name was given and led to no contact.
    if (guest === null) return
    const action = guest ? 'book_meeting' : 'block_time'
    await turn.tool('take_action', { action }, 'Preparing the booking', async () => proposeBooking(turn, start, guest))
    // Checked after the proposal is recorded, so a slot taken meanwhile only adds a warning and
    // the proposal stays.
    const isFree = (await findFreeStarts(turn)).includes(start)
    await turn.say(`${isFree ? '' : 'That time may no longer be free. '}Nothing is booked until you confirm.`)
  },
)

/** A meeting with the guest; without one, blocked time. */
export function proposeBooking(turn: LiveTurn, start: number, guest?: Contact, ending?: CalendarWork['ending']) {
  const title = guest ? `Meeting with ${guest.fullName}` : 'Focus time'
  // The end follows SLOT_MS, but the preview spells out 30 minutes, so the two must change
  // together.
  const times = { startIso: asText(start), endIso: asText(start + SLOT_MS) }
  // A guest without an address still gets a titled meeting with a conference, but the guest list
  // stays empty and the preview has no Guest row.
  const change = {
    kind: 'create',
    title,
    ...times,
    guests: guest?.email ? [guest.email] : [],
    conference: Boolean(guest),
  } as const
  return proposeCalendarChange(
    turn,
    guest ? 'book_meeting' : 'block_time',
    { kind: 'calendar', work: { title, change, ...(ending && { ending }) } },
    {
      What: title,
      When: `${zonedText(start, turn.timezone)}, 30 minutes`,
      ...(guest?.email && { Guest: guest.email }),
    },
  )
}

/**
 * The subject gets a fresh UUID on each call, so two proposals for the same time stay distinct.
 * Its label is the What field, which is why the type demands that one alone.
 */
export const proposeCalendarChange = (
  turn: LiveTurn,
  action: ChatActionKey,
  effect: Effect,
  fields: { What: string } & Record<string, string>,
) =>
  propose(turn.server, effect, {
    action,
    title: 'Calendar change',
    subject: { type: 'event', id: crypto.randomUUID(), label: fields.What },
    preview: fieldsPreview(fields),
  })
