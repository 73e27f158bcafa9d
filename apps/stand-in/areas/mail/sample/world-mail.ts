import { asText, DAY_MS } from '../../../sample/world/moments.ts'
import type { Owner } from '../../../sample/world/owner.ts'
import type { Thread } from '../../../sample/world/threads.ts'
import { writeBody } from './bodies.ts'
import { automated, ownParty, partyOf, PERSONAL, type SampleConversation, type SampleMail } from './model.ts'

function verdictOn({ from, open, messages }: Thread): SampleConversation['verdict'] {
  if (from.kind === 'circular') return automated(from.circular.category)
  if (open?.kind !== 'you_owe') return { ...PERSONAL, waiting: open !== null }
  const last = messages.at(-1)!
  return {
    ...PERSONAL,
    needs_you: true,
    act_type: open.act,
    act_source_message_id: (messages.findLast(message => !message.isFromOwner) ?? last).id,
    act_expires_at: asText(last.sentAt + 60 * DAY_MS),
  }
}

/** A thread of the sample world as the mails that it consists of. */
export function conversationOf(owner: Owner, thread: Thread): SampleConversation {
  const { from, account, messages, place } = thread
  const me = ownParty(owner, account)
  const other =
    from.kind === 'person' ? partyOf(from.person) : { email: from.circular.fromEmail, name: from.circular.fromName }
  const isNewsletter = from.kind === 'circular' && from.circular.category === 'newsletter'
  const ownFolder = place === 'trash' ? place : 'sent'

  const mails = messages.map((message, index): SampleMail => {
    const { id, providerId, headerId, sentAt, files, isFromOwner } = message
    const { text, html } = writeBody(thread, index, ({ isFromOwner }) => (isFromOwner ? me : other).name)
    const isLast = index === messages.length - 1
    return {
      id,
      providerId,
      headerId,
      sentAt,
      files,
      text,
      html,
      words: message.text,
      from: isFromOwner ? me : other,
      to: [isFromOwner ? other : me],
      folder: isFromOwner ? ownFolder : place,
      isUnread: isLast && thread.isUnread,
      isStarred: isLast && thread.isStarred,
      ...(isNewsletter && { unsubscribe: 'oneClick' }),
    }
  })
  const companyId = from.kind === 'person' ? from.person.company.id : undefined
  const ids = { id: thread.id, providerId: thread.providerId }
  return { ids, account, subject: thread.subject, companyId, mails, verdict: verdictOn(thread) }
}
