import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { columnsOf, sql, type Sql, sqlText } from '@zenqo/local-db/schema/sql.ts'
import { mailboxMessages, VISIBLE_RECIPIENTS_SQL } from '@zenqo/local-db/schema/tables/mail/mailbox-messages.ts'
import { MAILBOX_METADATA_COLUMNS } from './metadata-columns.ts'
import { MAIL_TIME } from './threads/thread-queries.ts'

const UUID_PATTERN = '^[0-9a-fA-F]{8}(-[0-9a-fA-F]{4}){3}-[0-9a-fA-F]{12}$'

const isExchangedMail = ({ userId, workspaceId }: AccountScope) => sql`
  m.user_id = ${userId} AND m.workspace_id = ${workspaceId} AND NOT m.is_deleted AND NOT m.is_draft
  AND (m.folder IS NULL OR m.folder NOT IN ('drafts', 'trash', 'spam'))`

/**
 * Mail from a contact, and mail that an outbound touch ties to them, newest first. Both are found by index; a touch's
 * `source_id` is free text, so it is tested before the cast. `contactId` may be a column of an enclosing query.
 */
export const contactMailboxSql = (scope: AccountScope, contactId: string | Sql, limit: number) => sql<Row>`
  SELECT ${columnsOf(mailboxMessages, MAILBOX_METADATA_COLUMNS, 'm')} FROM mailbox_messages AS m
  WHERE ${isExchangedMail(scope)} AND (m.from_contact_id = ${contactId} OR m.id = ANY (ARRAY(
    SELECT CASE WHEN t.source_id ~ ${UUID_PATTERN} THEN t.source_id::uuid END FROM contact_touches AS t
    WHERE t.user_id = ${scope.userId} AND t.workspace_id = ${scope.workspaceId} AND t.contact_id = ${contactId}
      AND t.channel = 'email' AND t.source_type = 'mailbox_messages' AND t.direction = 'outbound')))
  ORDER BY ${MAIL_TIME} DESC NULLS LAST, m.id DESC LIMIT ${limit}`

export interface SenderThreadRow {
  key: string
  message_id: string
  subject: string | null
  count: number
  at: Date
}

/** The threads in which a lower-cased address is sender or visible recipient, each with its newest such message. */
export const senderThreadsSql = (scope: AccountScope, address: string, limit: number) => sql<SenderThreadRow>`
  SELECT * FROM (
    SELECT DISTINCT ON (key) key, message_id, subject, at, (count(*) OVER (PARTITION BY key))::int AS count
    FROM (
      SELECT COALESCE(NULLIF(m.thread_id, ''), m.id::text) AS key, m.id AS message_id, m.subject, ${MAIL_TIME} AS at
      FROM mailbox_messages AS m
      WHERE ${isExchangedMail(scope)} AND (lower(m.from_email) = ${address}
        OR ${sqlText(VISIBLE_RECIPIENTS_SQL)} @> ${JSON.stringify([{ email: address }])}::text::jsonb)
    ) AS mail
    ORDER BY key, at DESC NULLS LAST, message_id DESC
  ) AS threads
  ORDER BY at DESC NULLS LAST, key LIMIT ${limit}`
