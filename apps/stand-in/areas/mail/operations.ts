import { DraftSaveSchema } from '@zenqo/contracts/operations/mail.ts'
import type { LocalMutationContext, Operation } from '@zenqo/local-db/outbox/operations/operation.ts'
import { refreshConversations } from './conversations.ts'
import { withNewContactEffects } from './new-contact.ts'

/**
 * The client's apply keeps a stored draft's account and revision; on the server, a save may change the account. Other
 * clients keep a draft's body until they see another revision of its row.
 */
export async function noteDraftSave({ localDb, userId }: LocalMutationContext, id: string, connectionId: string) {
  await localDb.query(
    `UPDATE mailbox_messages SET draft_revision = draft_revision + 1,
       connection_id = coalesce((SELECT id FROM provider_connections WHERE id = $3 AND user_id = $2), connection_id)
     WHERE id = $1 AND user_id = $2 AND is_draft`,
    [id, userId, connectionId],
  )
}

async function touchedMails(operation: Operation, payload: unknown, context: LocalMutationContext) {
  const targets = await operation.targets(payload, context)
  const ids = targets.filter(({ table }) => table === 'mailbox_messages').map(({ id }) => id)
  const [condition, values] =
    operation.name === 'mail.emptyTrash' ? ["folder = 'trash'", []] : ['id = ANY ($2::uuid[])', [ids]]
  const { rows } = await context.localDb.query<{ id: string; conversation_id: string | null }>(
    `SELECT id, conversation_id FROM mailbox_messages WHERE user_id = $1 AND ${condition}`,
    [context.userId, ...values],
  )
  return rows
}

/** Adds what only the server does to a mail operation and to a new contact. Others are returned as they are. */
export function withMailEffects(operation: Operation): Operation {
  if (operation.name === 'contact.create') return withNewContactEffects(operation)
  const isOnConversation = operation.name === 'inbox.conversation.act'
  if (!isOnConversation && !operation.name.startsWith('mail.')) return operation
  return {
    ...operation,
    async apply(context, payload) {
      const mails = await touchedMails(operation, payload, context)
      const outcome = await operation.apply(context, payload)
      if (operation.name === 'mail.draftSave') {
        const { id, connectionId } = DraftSaveSchema.parse(payload)
        await noteDraftSave(context, id, connectionId)
        return outcome
      }
      // The user's own mails stay in Sent when their conversation is archived, and never come back to the inbox.
      await context.localDb.query(
        `UPDATE mailbox_messages SET folder = 'sent', is_archived = false
         WHERE id = ANY ($1::uuid[]) AND is_outbound AND NOT is_draft AND (folder = 'inbox' OR (folder = 'archive' AND $2))`,
        [mails.map(({ id }) => id), isOnConversation],
      )
      await refreshConversations(context, mails)
      return outcome
    },
  }
}
