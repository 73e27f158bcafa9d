import { LINKEDIN_ORIGIN } from '@zenqo/contracts/linkedin/addresses.ts'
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
  channel: 'email' | 'calendar' | 'linkedin' | 'whatsapp' | 'manual'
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

const ENCOUNTERS = ['Port Technology Days', 'Grid Summit', 'Harbour breakfast']
/** So many chats have several messages; in a large network the rest have one. */
const LONG_CHATS = 60
const MESSAGE_GAP_MS = 4 * 60_000

/** Every past contact with each person: mails, meetings, a chat with many of them, and a few encounters. */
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
  const messages = chats.flatMap((chat, index) => chatMessages(chat, index, index < LONG_CHATS ? 1 + (index % 4) : 1))
  const encounters = chats.slice(0, 12).map(({ contactId, at }, index): Touch => ({
    contactId,
    channel: 'manual',
    direction: 'outbound',
    at: workingMomentBefore(at, 5 * WORKING_DAY_MS),
    source: { type: 'irl_capture', id: random.uuid() },
    details: { eventName: ENCOUNTERS[index % ENCOUNTERS.length]! },
  }))
  return [...mails, ...met, ...messages, ...encounters]
}

/** A chat's last message and those just before it, each with the link to the conversation. */
function chatMessages(last: Touch, chatIndex: number, count: number): Touch[] {
  return Array.from({ length: count }, (_, age) => {
    const id = age === 0 ? last.source.id : `${last.source.id}-${age}`
    const link =
      last.channel === 'linkedin'
        ? { messageUrn: `urn:li:msg_message:${id}`, href: `${LINKEDIN_ORIGIN}/messaging/thread/2-${last.source.id}/` }
        : { href: `https://wa.me/447700900${String(chatIndex % 1000).padStart(3, '0')}` }
    return {
      ...last,
      at: last.at - age * MESSAGE_GAP_MS,
      source: { ...last.source, id },
      details: { ...last.details, ...link },
    }
  })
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
