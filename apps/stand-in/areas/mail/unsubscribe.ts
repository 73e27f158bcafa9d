import type { UnsubscribeTarget } from '@zenqo/contracts/mail/effects.ts'
import type { LocalMutationContext } from '@zenqo/local-db/outbox/operations/operation.ts'
import { z } from 'zod'
import { refreshConversations } from './conversations.ts'

export const UnsubscribeRequest = z.object({ messageId: z.guid(), confirm: z.boolean(), archiveSender: z.boolean() })

interface ListMail {
  from_email: string | null
  connection_id: string | null
  list_unsubscribe: string | null
  list_unsubscribe_post: string | null
  unsubscribed_at: Date | null
}

function targetOf(mail: ListMail): UnsubscribeTarget {
  const url = mail.list_unsubscribe?.match(/<([^>]+)>/)?.[1]
  if (mail.unsubscribed_at) return { kind: 'done' }
  if (!url) return { kind: 'none' }
  if (url.startsWith('mailto:')) return { kind: 'mailto', url, connectionId: mail.connection_id }
  return mail.list_unsubscribe_post ? { kind: 'oneClick' } : { kind: 'browser', url }
}

/** Says how a mail's sender can be left, and does what the request asks. Null when there is no such mail. */
export async function unsubscribe(
  context: LocalMutationContext,
  { messageId, confirm, archiveSender }: z.infer<typeof UnsubscribeRequest>,
): Promise<UnsubscribeTarget | null> {
  const { localDb, userId, workspaceId } = context
  const now = new Date(context.intentCreatedAt)
  const { rows } = await localDb.query<ListMail>(
    `SELECT m.from_email, m.connection_id, h.list_unsubscribe, h.list_unsubscribe_post, h.unsubscribed_at
     FROM mailbox_messages m LEFT JOIN mailbox_message_headers h ON h.message_id = m.id
     WHERE m.id = $1 AND m.user_id = $2 AND m.workspace_id = $3`,
    [messageId, userId, workspaceId],
  )
  const mail = rows[0]
  if (!mail) return null

  if (archiveSender) {
    const archived = await localDb.query<{ conversation_id: string | null }>(
      `UPDATE mailbox_messages SET folder = 'archive', is_archived = true, updated_at = $4
       WHERE user_id = $1 AND folder = 'inbox' AND from_email = $2 AND id <> $3 RETURNING conversation_id`,
      [userId, mail.from_email, messageId, now],
    )
    await refreshConversations(context, archived.rows)
  }

  const target = targetOf(mail)
  if (!confirm || target.kind !== 'oneClick') return target
  await localDb.query(
    'UPDATE mailbox_message_headers SET unsubscribed_at = $3 WHERE user_id = $1 AND list_unsubscribe = $2',
    [userId, mail.list_unsubscribe, now],
  )
  return { kind: 'done' }
}
