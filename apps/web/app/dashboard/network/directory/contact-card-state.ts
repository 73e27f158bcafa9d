/*
 * Reduces a contact's dates to the one line shown on its card. The cases are tried in order and
 * the first that fits wins, so a follow-up date hides any message or touch. The current time and
 * the time zone are passed in, which makes the result depend on the arguments alone.
 */
import { parseDbTimestamp } from '@zenqo/ui/time/parse-db-timestamp.ts'
import { formatInTz, getDateKeyInTz } from '@zenqo/ui/time/zones.ts'
import type { DirectoryContact } from '../../people/use-directory-lists.ts'

export interface CardStatus {
  label: string
  /** Shown after the label. */
  at: Date | null
  emphasis: boolean
  /** Shown only while the user is at the card. */
  quiet?: boolean
}

export type TouchFacts = Pick<
  DirectoryContact,
  'nextFollowupDate' | 'lastInboundAt' | 'lastOutboundAt' | 'lastTouchAt' | 'lastTouchChannel'
>

const TOUCH_LABELS = new Map<string | null, { incoming: string; outgoing?: string }>([
  ['calendar', { incoming: 'Met' }],
  ['note', { incoming: 'Note added' }],
  ['manual', { incoming: 'Interaction logged' }],
  ['email', { incoming: 'Email', outgoing: 'You emailed' }],
  ['linkedin', { incoming: 'LinkedIn message', outgoing: 'You messaged on LinkedIn' }],
  ['whatsapp', { incoming: 'WhatsApp message', outgoing: 'You messaged on WhatsApp' }],
])

function followUpState(due: Date, now: Date, timeZone: string): CardStatus {
  // Days are compared, not instants: a follow-up set for 09:00 is still due today at 17:00 and
  // becomes overdue only on the next day of this time zone.
  const [dueDay, today] = [getDateKeyInTz(due, timeZone), getDateKeyInTz(now, timeZone)]
  if (dueDay < today) return { label: 'Follow-up overdue', at: due, emphasis: true }
  if (dueDay === today) return { label: 'Follow-up due today', at: null, emphasis: true }
  return { label: `Follow-up due ${formatInTz(due, timeZone, 'EEE, MMM d')}`, at: null, emphasis: true }
}

/** The state of the relationship in one line: a follow-up, else an unanswered message, else the last touch. */
export function contactCardState(contact: TouchFacts, now: Date, timeZone: string): CardStatus {
  const due = parseDbTimestamp(contact.nextFollowupDate)
  if (due) return followUpState(due, now, timeZone)
  // A missing time counts as 0, so the comparisons below need no null checks.
  const msOf = (time: string | null) => parseDbTimestamp(time)?.getTime() ?? 0
  const [inbound, outbound, touch] = [
    msOf(contact.lastInboundAt),
    msOf(contact.lastOutboundAt),
    msOf(contact.lastTouchAt),
  ]
  // The second condition lets a later touch win: a message of 1 February followed by a meeting on
  // 2 February reads "Met", not "Received a message".
  if (inbound > outbound && inbound >= touch) {
    return { label: outbound > 0 ? 'Replied' : 'Received a message', at: new Date(inbound), emphasis: true }
  }
  if (touch === 0) return { label: 'No touches yet', at: null, emphasis: false, quiet: true }
  // An unknown channel reads "Last touch" in both directions, and a channel without an `outgoing`
  // label uses its incoming one.
  const { incoming = 'Last touch', outgoing = incoming } = TOUCH_LABELS.get(contact.lastTouchChannel) ?? {}
  return { label: outbound >= touch ? outgoing : incoming, at: new Date(touch), emphasis: false }
}
