import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { columnsOf, type SelectedRow, type Sql, sql, sqlText } from '@zenqo/local-db/schema/sql.ts'
import { mailboxMessages } from '@zenqo/local-db/schema/tables/mail/mailbox-messages.ts'
import { accountScopeSql } from '../../connections/account-scope.ts'
import type { WindowBounds } from './window-bounds.ts'

export type MailFolder = 'archive' | 'trash' | 'starred' | 'spam' | 'sent' | 'drafts'

/** Lists never read bodies. */
export const LIST_COLUMNS = columnsOf(
  mailboxMessages,
  [
    'id',
    'connection_id',
    'thread_id',
    'conversation_id',
    'subject',
    'snippet',
    'from_email',
    'from_name',
    'from_contact_id',
    'to_recipients',
    'cc_recipients',
    'bcc_recipients',
    'attachments',
    'has_attachments',
    'is_read',
    'is_starred',
    'draft_origin',
    'received_at',
    'sent_at',
    'updated_at',
  ],
  'm',
)
export type ListRow = SelectedRow<typeof LIST_COLUMNS>
export type FolderRow = ListRow & { from_photo_url: string | null }

const CONDITIONS: Record<MailFolder, Sql> = {
  archive: sql`m.folder = 'archive' AND m.is_deleted = false`,
  spam: sql`m.folder = 'spam' AND m.is_deleted = false`,
  sent: sql`m.folder = 'sent' AND m.is_deleted = false`,
  drafts: sql`m.folder = 'drafts' AND m.is_draft AND m.is_deleted = false`,
  starred: sql`m.is_starred = true AND m.is_deleted = false`,
  trash: sql`m.folder = 'trash'`,
}

/** FROM and WHERE of a folder. Mail of a removed account is in none. */
export const folderFrom = (folder: MailFolder, accountId: string | null, { userId, workspaceId }: AccountScope) => sql`
  FROM mailbox_messages m
  WHERE m.user_id = ${userId} AND m.workspace_id = ${workspaceId} AND ${CONDITIONS[folder]}
    AND NOT EXISTS (SELECT FROM provider_connections pc WHERE pc.id = m.connection_id AND pc.deactivated_at IS NOT NULL)
    ${sqlText(accountScopeSql('m', accountId))}`

export const mailboxWindowSql = (from: Sql, { start, size }: WindowBounds) => sql<FolderRow>`
  SELECT ${LIST_COLUMNS}, (
    SELECT c.photo_url FROM contacts c
    WHERE c.id = m.from_contact_id AND c.user_id = m.user_id AND c.workspace_id = m.workspace_id AND NOT c.is_archived
  ) AS from_photo_url
  FROM (
    SELECT ${LIST_COLUMNS}, m.user_id, m.workspace_id, m.delivery_sort_at ${from}
    ORDER BY m.delivery_sort_at DESC NULLS LAST, m.id DESC LIMIT ${size} OFFSET ${start}
  ) m
  ORDER BY m.delivery_sort_at DESC NULLS LAST, m.id DESC`

export const mailboxTotalSql = (from: Sql) => sql<{ total: number }>`SELECT count(*)::int AS total ${from}`

/** The photos of these lower-case addresses, in one pass: no address column of `contacts` has an index. */
export const recipientPhotosSql = (emails: readonly string[], { userId, workspaceId }: AccountScope) =>
  sql<{ emails: (string | null)[]; photo_url: string }>`
    SELECT ARRAY[lower(primary_email), lower(work_email), lower(personal_email)] AS emails, photo_url FROM contacts
    WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND NOT is_archived AND photo_url IS NOT NULL
      AND (lower(primary_email) = ANY (${emails}::text[]) OR lower(work_email) = ANY (${emails}::text[])
        OR lower(personal_email) = ANY (${emails}::text[]))`
