import type { ConversationEmail } from '../../mailbox/inbox-email.ts'

const ACT_LABELS = new Map<string | null, string>([
  ['reply', 'Reply'],
  ['send', 'Send'],
  ['send_file', 'Send file'],
  ['review', 'Review'],
  ['decide', 'Decide'],
  ['sign', 'Sign'],
  ['pay', 'Pay'],
  ['schedule', 'Schedule'],
  ['rsvp', 'RSVP'],
  ['prepare', 'Prepare'],
  ['introduce', 'Introduce'],
  ['follow_up', 'Follow up'],
])
const QUIET_CATEGORIES = ['other', 'waiting', 'news']

/** What a conversation asks of the user, and the mail that asks it. */
export function actPill({ needsYou, actType, actSourceMessageId }: ConversationEmail, category: string) {
  const label = ACT_LABELS.get(actType)
  if (!needsYou || !label || !actSourceMessageId || QUIET_CATEGORIES.includes(category)) return null
  return { label, sourceMessageId: actSourceMessageId }
}
