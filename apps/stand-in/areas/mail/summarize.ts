/** What a conversation's row is made from. */
export interface SummedMail {
  id: string
  folder: string
  from_email: string | null
  from_name: string | null
  from_contact_id: string | null
  to_recipients: unknown
  snippet: string | null
  is_read: boolean
  is_starred: boolean
  is_outbound: boolean
  has_attachments: boolean
  received_at: string | Date
}

/** The first of these that holds a mail is the conversation's folder. */
const FOLDERS = ['snoozed', 'inbox', 'archive', 'sent', 'spam', 'trash'] as const

/** The columns of `mail_threads` that follow from a conversation's mails: at least one, oldest first, no drafts. */
export function summarize(all: readonly SummedMail[]) {
  const kept = all.filter(({ folder }) => folder !== 'trash' && folder !== 'spam')
  const mails = kept.length > 0 ? kept : all
  const has = (name: string) => all.some(({ folder }) => folder === name)
  const last = mails.at(-1)!
  const shown = mails.findLast(mail => !mail.is_outbound) ?? last
  const folder = FOLDERS.find(has) ?? 'other'
  return {
    representative_message_id: shown.id,
    from_email: shown.from_email,
    from_name: shown.from_name,
    from_contact_id: shown.is_outbound ? null : shown.from_contact_id,
    to_recipients: shown.to_recipients,
    primary_folder: folder,
    has_inbox: folder === 'inbox',
    has_sent: has('sent'),
    has_archive: has('archive'),
    archived: folder === 'archive',
    eligible: kept.length > 0,
    first_message_at: mails[0]!.received_at,
    last_message_at: last.received_at,
    message_count: mails.length,
    unread_count: mails.filter(mail => !mail.is_read).length,
    has_attachments: mails.some(mail => mail.has_attachments),
    is_starred: mails.some(mail => mail.is_starred),
    participants: [...new Set([shown, ...mails].flatMap(mail => mail.from_name ?? mail.from_email ?? []))],
    snippet: last.snippet,
  } as const
}
