/*
 * Computes the viewer's conversations from the network and the time on each call and stores
 * nothing. Each of the first connections gives one conversation, and fixed positions make one
 * long, one a group and one a stranger's. Urns depend only on the viewer and the positions, so a
 * later request finds the same conversation again.
 */
import { DAY_MS, HOUR_MS, startOfDay } from '../../../sample/world/moments.ts'
import type { Member, Network } from '../network.ts'

export interface Message {
  urn: string
  sender: Member
  text: string
  deliveredAt: number
}
export interface Conversation {
  urn: string
  title: string | null
  /** The viewer first. */
  participants: Member[]
  /** The oldest first. */
  messages: Message[]
}

const CONVERSATION_COUNT = 25
const LONG = { index: 0, messageCount: 25 }
const GROUP_INDEX = 1
/** A stranger's message that would read as a checkpoint page to a careless client. */
const LURE = { index: 2, text: "Please confirm your account: <a href='/checkpoint/challenge'>continue</a>" }
const LINES = [
  'Good to meet you at the ports conference. Shall we stay in touch?',
  'Likewise! I enjoyed your talk on shore power.',
  'Would you have half an hour next week to compare notes?',
  'Gladly. Thursday morning works well for me.',
  'Perfect, I will send an invitation. 🙂',
]

/** The viewer's conversations, the latest first. They lie before today, so that paging is stable all day. */
export function mailboxOf(viewer: Member, network: Network, now: number): Conversation[] {
  return network.connections.slice(0, CONVERSATION_COUNT).map((connection, index) => {
    const other = index === LURE.index ? network.strangers.at(-1)! : connection
    const isGroup = index === GROUP_INDEX
    // Index 0 has 25 messages and the others 1 to 5: index 7 has 1 + 7 % 5 = 3. The lure ignores
    // this count.
    const count = index === LONG.index ? LONG.messageCount : 1 + (index % LINES.length)
    const texts = index === LURE.index ? [LURE.text] : Array.from({ length: count }, (_, n) => LINES[n % LINES.length]!)
    const lastAt = startOfDay(now) - index * DAY_MS - 7 * HOUR_MS
    // The last text falls on lastAt and each earlier one an hour before the next, so the first of
    // three is 2 hours earlier. The other member writes first, then the two alternate.
    return {
      urn: `urn:li:msg_conversation:(${viewer.urn},${opaqueId(`thread ${index}`)})`,
      title: isGroup ? 'Shore power working group' : null,
      participants: [viewer, other, ...(isGroup ? network.connections.slice(-2) : [])],
      messages: texts.map((text, position) => ({
        urn: `urn:li:msg_message:(${viewer.urn},${opaqueId(`message ${index}.${position}`)})`,
        sender: position % 2 === 0 ? other : viewer,
        text,
        deliveredAt: lastAt - (texts.length - 1 - position) * HOUR_MS,
      })),
    }
  })
}

const opaqueId = (name: string) => `2-${btoa(name)}`
