import { sql } from '@zenqo/local-db/schema/sql.ts'
import { ownedBy } from '../../../../database/query.ts'
import { dateText } from '../../../../sample/world/local-time.ts'
import { asText, DAY_MS } from '../../../../sample/world/moments.ts'
import { describeFilter, parsePeopleFilter } from '../lookup/people-filter.ts'
import {
  companyReferences,
  type Contact,
  contactLine,
  contactReference,
  filterCondition,
  findContacts,
  findOne,
  roleOf,
} from '../lookup/people.ts'
import { rule } from '../play.ts'
import type { Turn } from '../turn.ts'
import { bullets, counted, listing, MAX_ROWS, plain, withTotal } from '../wording.ts'

const LONG_SILENCE_DAYS = 60
const CHANNELS: Record<string, string> = { email: ' by email', linkedin: ' on LinkedIn', whatsapp: ' on WhatsApp' }

const people = (count: number) => counted(count, 'person', 'people')

export const whoDoIKnow = rule(
  /^(?:whom? do i know|who (?:works|lives|is based)(?= (?:at|in|as) ))(.*)/i,
  'Find the people who fit',
  async (turn, words) => {
    const filter = parsePeopleFilter(words)
    const { contacts, total } = await turn.tool('search_contacts', filter, 'Searching your contacts', () =>
      findContacts(turn, filterCondition(filter)),
    )
    const where = plain(describeFilter(filter))
    if (total === 0) return turn.say(`I found nobody${where} among your contacts.`)
    await turn.say(listing(`You know ${people(total)}${where}`, contacts.map(contactLine), total))
    turn.refer([...contacts.map(contactReference), ...companyReferences(contacts)], total)
  },
)

export const howManyPeople = rule(
  /^how many (people\b.*|contacts\b.*|.* do i know\b.*)/i,
  'Count the people who fit',
  async (turn, words) => {
    const filter = parsePeopleFilter(words)
    const { count } = await turn.tool('count_contacts', filter, 'Counting your contacts', async () => ({
      count: (await findContacts(turn, filterCondition(filter), { limit: 1 })).total,
    }))
    await turn.say(`You know ${count === 0 ? 'nobody' : people(count)}${plain(describeFilter(filter))}.`)
  },
)

export const longSilence = rule(
  /(not|n't)( i)? (spoken|talked|been in touch)|lost touch|go(ing|ne) cold/i,
  'Find the people you have lost touch with',
  async turn => {
    const before = asText(turn.now - LONG_SILENCE_DAYS * DAY_MS)
    const { contacts, total } = await turn.tool(
      'search_contacts',
      { lastTouchBefore: before },
      'Looking at when you were last in touch',
      () => findContacts(turn, sql`c.last_touch_at < ${before}`, { order: sql`c.last_touch_at` }),
    )
    const period = `more than ${LONG_SILENCE_DAYS} days ago`
    if (total === 0) return turn.say(`There is nobody you were last in touch with ${period}.`)
    const lines = contacts.map(contact => `${contactLine(contact)}: ${dateText(contact.lastTouchAt!, turn.timezone)}`)
    await turn.say(listing(`You were last in touch with ${people(total)} ${period}`, lines, total))
    turn.refer([...contacts.map(contactReference), ...companyReferences(contacts)], total)
  },
)

export const aboutPerson = rule(
  /^(?:tell me (?:more )?about|who is|who's|what do i know about) (.+)/i,
  'Look this person up',
  describePerson,
)

export async function describePerson(turn: Turn, words: string) {
  const contact = await findOne(turn, words)
  if (!contact) return
  const { notes, noteCount } = await turn.tool(
    'get_contact_detail',
    { contactId: contact.id },
    `Reading up on ${contact.fullName}`,
    async () => {
      const { rows, total } = withTotal(
        await turn.query(sql<{ text: string; total: number }>`
        SELECT coalesce(content_plain, content) AS text, count(*) OVER () AS total FROM contact_notes n
        WHERE ${ownedBy(turn.account, 'n')} AND contact_id = ${contact.id} AND state = 'active'
        ORDER BY created_at DESC LIMIT ${MAX_ROWS}`),
      )
      return { contact, notes: rows.map(({ text }) => text), noteCount: total }
    },
  )
  const role = roleOf(contact) || 'one of your contacts'
  const city = contact.city ? `, based in ${plain(contact.city)}` : ''
  const noted =
    noteCount === 0
      ? 'You have no notes on them.'
      : listing(`You have ${counted(noteCount, 'note')}`, notes.map(plain), noteCount)
  await turn.say(`${plain(contact.fullName)} is ${role}${city}. ${lastTouchOf(contact, turn.timezone)}\n\n${noted}`)
  turn.refer([contactReference(contact), ...companyReferences([contact])])
}

function lastTouchOf({ lastTouchAt, lastTouchChannel }: Contact, timezone: string) {
  if (!lastTouchAt) return 'I see no mail, message or meeting between you.'
  return `You were last in touch on ${dateText(lastTouchAt, timezone)}${CHANNELS[lastTouchChannel ?? ''] ?? ''}.`
}

export const guestList = (contacts: readonly Contact[], timezone: string) =>
  bullets(contacts.map(contact => `${contactLine(contact)}. ${lastTouchOf(contact, timezone)}`))
