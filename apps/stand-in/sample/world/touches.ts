import { contactTouches } from '@zenqo/local-db/schema/tables/people/contact-touches.ts'
import type { Thread } from './threads.ts'
import { rowsOf, type TableRows } from '../table-rows.ts'
import { asText, WORKING_DAY_MS, workingMomentBefore } from './moments.ts'
import type { Owner } from './owner.ts'
import type { Person } from './people.ts'
import { createRandom } from './random.ts'
import type { Meeting } from './meetings.ts'

export interface Touch {
  contactId: string
  channel: 'email' | 'calendar' | 'linkedin' | 'whatsapp'
  direction: 'inbound' | 'outbound'
  at: number
  source: { type: string; id: string }
  details: Record<string, string>
}

const CHAT_LINES = [
  'Great to see you last week!',
  'Have you seen the news from the port authority?',
  'Running five minutes late, sorry.',
  'Thanks for connecting. I enjoyed your talk.',
  'Quick one: who runs the grid team now?',
  'Landed. Same hotel as last time?',
  'Congratulations! Well deserved.',
  'Sent you the document by mail.',
]

/** Every past contact with each person: mails, meetings, and a chat with many of them. */
export function createTouches(
  seed: string,
  now: number,
  people: readonly Person[],
  threads: readonly Thread[],
  meetings: readonly Meeting[],
): Touch[] {
  const random = createRandom(`${seed} touches`)
  const mails = threads.flatMap(({ from, messages }) =>
    from.kind === 'person'
      ? messages.map((message): Touch => ({
          contactId: from.person.id,
          channel: 'email',
          direction: message.isFromOwner ? 'outbound' : 'inbound',
          at: message.sentAt,
          source: { type: 'mailbox_messages', id: message.id },
          details: { snippet: message.text.slice(0, 120) },
        }))
      : [],
  )
  const past = meetings.filter(({ endsAt }) => endsAt <= now)
  const met = past.flatMap(({ id, title, startsAt, guests }) =>
    guests.map((guest): Touch => ({
      contactId: guest.id,
      channel: 'calendar',
      direction: 'outbound',
      at: startsAt,
      source: { type: 'calendar_events', id },
      details: { title },
    })),
  )
  const chats = people
    .filter(() => random.chance(0.6))
    .map((person): Touch => ({
      contactId: person.id,
      channel: random.pick(['linkedin', 'linkedin', 'whatsapp']),
      direction: random.pick(['inbound', 'outbound']),
      at: workingMomentBefore(now, random.next() ** 2 * 400 * WORKING_DAY_MS),
      source: { type: 'messages', id: random.hex(24) },
      details: { snippet: random.pick(CHAT_LINES) },
    }))
  return [...mails, ...met, ...chats]
}

export function touchRows(owner: Owner, touches: readonly Touch[]): TableRows {
  const random = createRandom(`${owner.userId} touch rows`)
  return rowsOf(
    contactTouches,
    touches.map(touch => ({
      id: random.uuid(),
      contact_id: touch.contactId,
      user_id: owner.userId,
      workspace_id: owner.workspaceId,
      channel: touch.channel,
      direction: touch.direction,
      occurred_at: asText(touch.at),
      source_type: touch.source.type,
      source_id: touch.source.id,
      metadata: touch.details,
      created_at: asText(touch.at),
    })),
  )
}
