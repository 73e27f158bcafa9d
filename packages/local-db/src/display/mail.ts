import { isRecord } from '@zenqo/contracts/json.ts'
import { shownPersonName } from '@zenqo/contracts/shown-names.ts'
import type { Row } from '../engine/engine.ts'
import { bool, labels, list, snippetText, str, ts } from './read-fields.ts'

export interface Recipient {
  email: string
  name: string | null
}

export type MailboxMessage = NonNullable<ReturnType<typeof mailboxMessageDisplay>>

export function mailboxMessageDisplay(row: Row) {
  const id = row['id']
  if (typeof id !== 'string') return null
  return {
    id,
    connectionId: str(row, 'connection_id'),
    messageId: str(row, 'message_id'),
    providerMessageId: str(row, 'provider_message_id'),
    threadId: str(row, 'thread_id'),
    rfcMessageId: str(row, 'rfc_message_id'),
    inReplyTo: str(row, 'in_reply_to'),
    references: str(row, 'references'),
    replyTo: str(row, 'reply_to'),
    fromEmail: str(row, 'from_email'),
    fromName: shownPersonName(str(row, 'from_name'), str(row, 'from_email')),
    fromContactId: str(row, 'from_contact_id'),
    toRecipients: recipients(row, 'to_recipients'),
    ccRecipients: recipients(row, 'cc_recipients'),
    bccRecipients: recipients(row, 'bcc_recipients'),
    subject: str(row, 'subject'),
    snippet: snippetText(str(row, 'snippet')),
    folder: str(row, 'folder'),
    classification: str(row, 'classification'),
    status: str(row, 'status'),
    isRead: bool(row, 'is_read'),
    isStarred: bool(row, 'is_starred'),
    isArchived: bool(row, 'is_archived'),
    isDeleted: bool(row, 'is_deleted'),
    isDraft: bool(row, 'is_draft'),
    isOutbound: bool(row, 'is_outbound'),
    hasAttachments: bool(row, 'has_attachments'),
    attachments: list(row, 'attachments'),
    providerLabels: labels(row, 'provider_labels'),
    companyId: str(row, 'company_id'),
    sentAt: ts(row, 'sent_at'),
    receivedAt: ts(row, 'received_at'),
    createdAt: ts(row, 'created_at'),
    updatedAt: ts(row, 'updated_at'),
    snoozedUntil: ts(row, 'snoozed_until'),
  }
}

export const recipients = (row: Row, column: string): Recipient[] =>
  list(row, column).flatMap(element => {
    if (!isRecord(element) || typeof element['email'] !== 'string') return []
    const { email, name } = element
    return [{ email, name: typeof name === 'string' ? shownPersonName(name, email) : null }]
  })

/** Whether a mail that was fetched whole has anything to show. */
export const hasBodyContent = (body: { body_html: string | null; body_text: string | null }): boolean =>
  Boolean(body.body_html) || Boolean(body.body_text)
