import { isUuid } from '@zenqo/contracts/fields.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { compileSql, type Sql, sql } from '@zenqo/local-db/schema/sql.ts'

export interface LinkedMail {
  messageId: string
  folder: string | null
  /** Names its row in the lists. */
  conversationId?: string | null
}

export interface LinkLookup {
  scope: AccountScope
  query(text: string, params: unknown[]): Promise<{ rows: unknown[] }>
  /** Brings one row from the server into the mirror. */
  acquire(table: 'mailbox_messages' | 'mail_threads', id: string): Promise<unknown>
}

async function first<Row>({ query }: LinkLookup, statement: Sql<Row>) {
  const { sql: text, params } = compileSql(statement)
  return ((await query(text, [...params])).rows[0] ?? null) as Row | null
}

const messageSql = ({ userId, workspaceId }: AccountScope, id: string) => sql<
  LinkedMail & { conversationId: string | null }
>`
  SELECT id AS "messageId", folder, conversation_id AS "conversationId" FROM mailbox_messages
  WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND id = ${id}`

function threadSql({ userId, workspaceId }: AccountScope, key: string) {
  const id = isUuid(key) ? key : null
  const usable = sql`t.user_id = ${userId} AND t.workspace_id = ${workspaceId} AND t.eligible AND t.superseded_by IS NULL
    AND t.representative_message_id IS NOT NULL`
  const byMessage = sql`mailbox_messages m ON m.id = ${id}::uuid AND m.user_id = t.user_id
    AND m.workspace_id = t.workspace_id AND m.connection_id = t.connection_id`
  return sql<LinkedMail>`
    SELECT representative_message_id AS "messageId", primary_folder AS folder, id AS "conversationId" FROM (
      SELECT t.* FROM mail_threads t WHERE ${usable} AND t.id = ${id}::uuid
      UNION ALL SELECT t.* FROM mail_threads t WHERE ${usable} AND t.thread_id = ${key}
      UNION ALL SELECT t.* FROM mail_threads t JOIN ${byMessage} AND m.conversation_id = t.id WHERE ${usable}
      UNION ALL SELECT t.* FROM mail_threads t JOIN ${byMessage} AND m.conversation_id IS NULL AND m.thread_id = t.thread_id
        WHERE ${usable}
    ) found ORDER BY last_message_at DESC, id DESC LIMIT 1`
}

/** Looks in the mirror first, which holds few of the user's mails, and then on the server. */
export async function findLinkedMessage(lookup: LinkLookup, id: string) {
  if (!isUuid(id)) return null
  const read = () => first(lookup, messageSql(lookup.scope, id))
  return (await read()) ?? lookup.acquire('mailbox_messages', id).then(read)
}

/** `key` is a conversation's id, its provider's thread id, or the id of one of its mails. */
export async function findLinkedThread(lookup: LinkLookup, key: string): Promise<LinkedMail | null> {
  const read = () => first(lookup, threadSql(lookup.scope, key))
  const mirrored = await read()
  if (mirrored || !isUuid(key)) return mirrored
  const message = await findLinkedMessage(lookup, key)
  await lookup.acquire('mail_threads', message?.conversationId ?? key)
  return read()
}
