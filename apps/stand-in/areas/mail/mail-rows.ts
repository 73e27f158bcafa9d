/*
 * Turns the sample's threads into rows for the mail tables. The threads are cut into batches, and
 * each batch yields one set of rows per table, with threads and mails ahead of the bodies,
 * recipients, attachments and headers that name a mail's id. Who wrote a mail and who got it is
 * settled by isFromOwner in sender and recipient, which the row builders share, so the tables
 * agree with each other.
 */
import { emailAttachments } from '@zenqo/local-db/schema/tables/mail/email-attachments.ts'
import { mailThreads } from '@zenqo/local-db/schema/tables/mail/mail-threads.ts'
import { mailboxMessages } from '@zenqo/local-db/schema/tables/mail/mailbox-messages.ts'
import {
  mailBodies,
  mailboxMessageHeaders,
  messageRecipients,
} from '@zenqo/local-db/schema/tables/mail/message-details.ts'
import { rowsOf, type TableRows } from '../../sample/table-rows.ts'
import { asText, DAY_MS } from '../../sample/world/moments.ts'
import type { Owner } from '../../sample/world/owner.ts'
import { writeBody } from './bodies.ts'
import type { File, Message, Thread } from '../../sample/world/threads.ts'

interface Address {
  email: string
  name: string
}

/** Many mails come in pieces, so that their texts need not be in memory at once. */
const BATCH = 500

/**
 * A batch counts threads and not mails: 1,200 threads come as 500, 500 and 200. The next batch
 * isn't built until the consumer asks for it.
 */
export function* mailRows(owner: Owner, threads: readonly Thread[]): Generator<TableRows> {
  for (let start = 0; start < threads.length; start += BATCH) {
    yield* batchRows(owner, threads.slice(start, start + BATCH))
  }
}

/** Each row names its owner itself: to spread an object into so many rows takes ten times as long. */
function* batchRows(owner: Owner, threads: readonly Thread[]): Generator<TableRows> {
  // The index is the mail's place within its own thread, not within the batch. Subjects, reply
  // headers and the unread mark depend on it.
  const mails = threads.flatMap(thread => thread.messages.map((message, index) => ({ thread, message, index })))

  yield rowsOf(
    mailThreads,
    threads.map(thread => threadRow(owner, thread)),
  )
  yield rowsOf(
    mailboxMessages,
    mails.map(({ thread, message, index }) => messageRow(owner, thread, message, index)),
  )
  yield rowsOf(
    mailBodies,
    mails.map(({ thread, message, index }) => {
      // The callback can name the writer of any mail in the thread. It brings along the owner,
      // whom writeBody isn't given.
      const { text, html } = writeBody(thread, index, message => sender(owner, thread, message).name)
      return { message_id: message.id, body_text: text, body_html: html }
    }),
  )
  yield rowsOf(
    messageRecipients,
    mails.flatMap(({ thread, message }) => {
      // A circular comes from no contact, so its side of the mail has null.
      const contactId = thread.from.kind === 'person' ? thread.from.person.id : null
      const [from, to] = [sender(owner, thread, message), recipient(owner, thread, message)]
      // Each mail has two rows, and the contact ids change sides when the owner is the writer.
      return [
        {
          message_id: message.id,
          role: 'from',
          ...from,
          contact_id: message.isFromOwner ? owner.contactId : contactId,
        },
        { message_id: message.id, role: 'to', ...to, contact_id: message.isFromOwner ? contactId : owner.contactId },
      ]
    }),
  )
  yield rowsOf(
    emailAttachments,
    mails.flatMap(({ message }) =>
      message.files.map(file => ({
        id: file.id,
        user_id: owner.userId,
        workspace_id: owner.workspaceId,
        message_id: message.id,
        filename: file.name,
        mime_type: typeOf(file),
        size_bytes: file.bytes,
      })),
    ),
  )
  // Just newsletters have list headers. For other mails the empty array adds no row.
  yield rowsOf(
    mailboxMessageHeaders,
    mails.flatMap(({ thread, message }) =>
      thread.from.kind === 'circular' && thread.from.circular.category === 'newsletter'
        ? [
            {
              user_id: owner.userId,
              workspace_id: owner.workspaceId,
              message_id: message.id,
              ...listHeaders(thread.from.circular.fromEmail),
            },
          ]
        : [],
    ),
  )
}

function threadRow(owner: Owner, thread: Thread) {
  // A thread needs at least one mail, and its mails must be in order of time, since the first and
  // last dates are read from the ends.
  const [first, last] = [thread.messages[0]!, thread.messages.at(-1)!]
  // The thread is shown with the latest mail from the other side, even if the owner answered it.
  // If the owner alone has written, the last mail stands in. The dates and the snippet still come
  // from the last mail.
  const shown = thread.messages.findLast(message => !message.isFromOwner) ?? last
  const person = thread.from.kind === 'person' ? thread.from.person : null
  const category = thread.from.kind === 'circular' ? thread.from.circular.category : 'conversation'
  const from = sender(owner, thread, shown)
  // Needs you and the act columns are filled just when the owner owes something. For they_owe this
  // is null, the act columns stay null, and waiting is set instead.
  const owed = thread.open?.kind === 'you_owe' ? thread.open : null
  return {
    id: thread.id,
    user_id: owner.userId,
    workspace_id: owner.workspaceId,
    thread_id: thread.providerId,
    connection_id: thread.account.id,
    representative_message_id: shown.id,
    from_email: from.email,
    from_name: from.name,
    from_contact_id: (!shown.isFromOwner && person?.id) || null,
    to_recipients: [recipient(owner, thread, shown)],
    has_inbox: thread.place === 'inbox',
    has_sent: thread.messages.some(message => message.isFromOwner),
    has_archive: thread.place === 'archive',
    archived: thread.place === 'archive',
    eligible: thread.place === 'inbox' || thread.place === 'archive',
    has_calendar: category === 'calendar',
    category,
    important: person !== null,
    provider_pile: person ? 'main' : 'rest',
    needs_you: owed !== null,
    waiting: thread.open?.kind === 'they_owe',
    act_type: owed?.act ?? null,
    act_source_message_id: owed && shown.id,
    act_expires_at: owed && asText(last.sentAt + 60 * DAY_MS),
    classified_revision: 1,
    classifier_version: 'sample',
    last_message_at: asText(last.sentAt),
    first_message_at: asText(first.sentAt),
    message_count: thread.messages.length,
    unread_count: thread.isUnread ? 1 : 0,
    has_attachments: thread.messages.some(message => message.files.length > 0),
    is_starred: thread.isStarred,
    primary_folder: thread.place,
    participants: [from.name, owner.name],
    subject_normalized: thread.subject.replace(/^Re: /, ''),
    snippet: snippetOf(last),
    created_at: asText(first.sentAt),
    updated_at: asText(last.sentAt),
  }
}

/**
 * The unread mark and the star of a thread go to its last mail alone, which fits the unread_count
 * of 1 in threadRow. A later mail's subject loses its "Re: " before it gets one, so that the
 * prefix isn't doubled.
 */
function messageRow(owner: Owner, thread: Thread, message: Message, index: number) {
  const from = sender(owner, thread, message)
  const person = thread.from.kind === 'person' ? thread.from.person : null
  // The third mail replies to the second and refers to the first and second, in that order. The
  // first has nothing before it, so both columns are null.
  const earlier = thread.messages.slice(0, index)
  // The owner's mails lie in sent wherever the thread is. In an archived thread, just the mails
  // from the other side count as archived.
  const folder = message.isFromOwner ? 'sent' : thread.place
  return {
    id: message.id,
    user_id: owner.userId,
    workspace_id: owner.workspaceId,
    connection_id: thread.account.id,
    message_id: message.providerId,
    provider_message_id: message.providerId,
    thread_id: thread.providerId,
    conversation_id: thread.id,
    rfc_message_id: message.headerId,
    in_reply_to: earlier.at(-1)?.headerId ?? null,
    references: earlier.map(({ headerId }) => headerId).join(' ') || null,
    from_email: from.email,
    from_name: from.name,
    from_contact_id: message.isFromOwner ? owner.contactId : (person?.id ?? null),
    to_recipients: [recipient(owner, thread, message)],
    subject: index > 0 ? `Re: ${thread.subject.replace(/^Re: /, '')}` : thread.subject,
    snippet: snippetOf(message),
    folder,
    classification: person ? 'focused' : 'other',
    split_category: person ? 'focused' : 'other',
    status: message.isFromOwner ? 'sent' : 'received',
    is_read: !(thread.isUnread && index === thread.messages.length - 1),
    is_starred: thread.isStarred && index === thread.messages.length - 1,
    is_archived: folder === 'archive',
    is_deleted: folder === 'trash',
    is_outbound: message.isFromOwner,
    has_attachments: message.files.length > 0,
    attachments: message.files.map(file => ({
      id: file.id,
      filename: file.name,
      mimeType: typeOf(file),
      size: file.bytes,
    })),
    company_id: person?.company.id ?? null,
    sent_at: asText(message.sentAt),
    received_at: asText(message.sentAt),
    created_at: asText(message.sentAt),
    updated_at: asText(message.sentAt),
  } as const
}

/**
 * The owner's address is that of the thread's account, so a mail fits the connection that it is
 * stored under.
 */
function sender(owner: Owner, thread: Thread, { isFromOwner }: Message): Address {
  return isFromOwner ? { email: thread.account.email, name: owner.name } : counterpart(thread)
}

/**
 * The mirror image of sender. A change to one has to be made in the other, or a mail could have
 * the same person on both sides.
 */
function recipient(owner: Owner, thread: Thread, { isFromOwner }: Message): Address {
  return isFromOwner ? counterpart(thread) : { email: thread.account.email, name: owner.name }
}

/**
 * The other side of the thread, whoever wrote the mail at hand.
 */
function counterpart({ from }: Thread): Address {
  return from.kind === 'person'
    ? { email: from.person.email, name: from.person.name }
    : { email: from.circular.fromEmail, name: from.circular.fromName }
}

/**
 * Line breaks and runs of spaces become one space before the cut, so they don't use up the 160
 * characters.
 */
const snippetOf = ({ text }: Message) => text.replaceAll(/\s+/g, ' ').slice(0, 160)

/**
 * The list id is the address with a dot in place of its at sign, and the unsubscribe link points
 * to the address's domain. The One-Click line tells mail programs that a POST to that link is
 * enough.
 */
const listHeaders = (email: string) => ({
  list_id: `<${email.replace('@', '.')}>`,
  list_unsubscribe: `<https://${email.split('@')[1]}/unsubscribe>`,
  list_unsubscribe_post: 'List-Unsubscribe=One-Click',
  precedence: 'bulk',
})

const TYPES: Record<string, string> = {
  pdf: 'application/pdf',
  jpg: 'image/jpeg',
  log: 'text/plain',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
}
/**
 * The part after the last dot decides, as it is written: "scan.old.pdf" is a PDF. A name without a
 * dot is looked up whole and, like an unlisted ending, normally gets the general binary type.
 */
const typeOf = ({ name }: File) => TYPES[name.split('.').at(-1)!] ?? 'application/octet-stream'
