import type { MailContentSplit } from '@zenqo/contracts/mail/content-split.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import { compileSql, type Sql, sql } from '@zenqo/local-db/schema/sql.ts'
import type { ContentRow } from '../message-content.ts'
import { unchangedSince } from './content-queries.ts'

export interface MessageBody {
  bodyText: string | null
  bodyHtml: string | null
  contentSplit: MailContentSplit | null
}

/** Guard and write are one statement, so nothing can land between them. A stored body is never replaced. */
function installSql(guard: Sql, row: ContentRow, { bodyHtml, bodyText, contentSplit }: MessageBody): Sql {
  const split = sql`${contentSplit && JSON.stringify(contentSplit)}::text::jsonb`
  if (!row.has_body) {
    return sql`
      UPDATE mailbox_messages m SET body_html = ${bodyHtml}, body_text = ${bodyText}, content_split = ${split}
      WHERE ${guard} RETURNING m.id`
  }
  const isSame = sql`m.body_html IS NOT DISTINCT FROM ${bodyHtml}::text AND m.body_text IS NOT DISTINCT FROM ${bodyText}::text`
  return contentSplit
    ? sql`UPDATE mailbox_messages m SET content_split = ${split} WHERE ${guard} AND ${isSame} RETURNING m.id`
    : sql`SELECT m.id FROM mailbox_messages m WHERE ${guard} AND ${isSame}`
}

/** Writes a fetched body into the mirror. Returns false when the message has changed since `row` was read. */
export async function installMessageBody(
  db: LocalDb,
  scope: AccountScope,
  row: ContentRow,
  body: MessageBody,
  signal: AbortSignal,
) {
  const query = compileSql(installSql(unchangedSince(scope, row), row, body))
  return db.replayableTransaction(async transaction => {
    if (signal.aborted || row.pending_intent) return false
    return (await transaction.query(query.sql, query.params)).rows.length === 1
  })
}

export async function messageBodyIdentityIsCurrent(
  db: LocalDb,
  scope: AccountScope,
  row: ContentRow,
  signal: AbortSignal,
) {
  if (signal.aborted || row.pending_intent) return false
  const query = compileSql(sql`SELECT m.id FROM mailbox_messages m WHERE ${unchangedSince(scope, row)}`)
  return (await db.query(query.sql, query.params)).rows.length === 1 && !signal.aborted
}
