import { InboxConversationActSchema } from '@zenqo/contracts/operations/inbox.ts'
import type { RowOf } from '../../../schema/table-row.ts'
import { mailThreads } from '../../../schema/tables/mail/mail-threads.ts'
import { mailboxMessages } from '../../../schema/tables/mail/mailbox-messages.ts'
import { LocalActionError } from '../local-action-error.ts'
import { defineOperation, type LocalMutationContext, rowsOf } from '../operation.ts'
import { updateRows } from '../write-rows.ts'

type Action = (typeof InboxConversationActSchema)['shape']['action']['options'][number]

const IN_NO_FOLDER = { has_inbox: false, has_sent: false, has_archive: false } as const
const IN_INBOX = { ...IN_NO_FOLDER, has_inbox: true, archived: false, eligible: true, primary_folder: 'inbox' } as const

/** These skip trashed mails: moved to another folder while still deleted, a mail would be in no list. */
const MOVES: readonly Action[] = ['archive', 'unarchive', 'spam', 'notSpam']

/** What an action makes of the conversation's mails. */
const conversationMessageSet: Record<Action, Partial<RowOf<typeof mailboxMessages>>> = {
  archive: { folder: 'archive', is_archived: true },
  unarchive: { folder: 'inbox', is_archived: false },
  trash: { folder: 'trash', is_deleted: true },
  untrash: { folder: 'inbox', is_deleted: false },
  markRead: { is_read: true },
  markUnread: { is_read: false },
  star: { is_starred: true },
  unstar: { is_starred: false },
  spam: { folder: 'spam' },
  notSpam: { folder: 'inbox' },
}

/** What an action makes of the conversation's own row, which lists show. */
const conversationProjectionSet: Record<Action, (messageCount: number) => Partial<RowOf<typeof mailThreads>>> = {
  archive: () => ({ ...IN_NO_FOLDER, has_archive: true, archived: true, primary_folder: 'archive' }),
  unarchive: () => IN_INBOX,
  trash: () => ({ ...IN_NO_FOLDER, eligible: false, primary_folder: 'trash' }),
  untrash: () => IN_INBOX,
  markRead: () => ({ unread_count: 0 }),
  markUnread: messageCount => ({ unread_count: messageCount }),
  star: () => ({ is_starred: true }),
  unstar: () => ({ is_starred: false }),
  spam: () => ({ ...IN_NO_FOLDER, eligible: false, primary_folder: 'spam' }),
  notSpam: () => IN_INBOX,
}

export const inboxConversationAct = defineOperation({
  name: 'inbox.conversation.act',
  schema: InboxConversationActSchema,
  async targets({ conversationId }, context) {
    const conversation = await readConversation(context, conversationId)
    return [...rowsOf('mail_threads', [conversationId]), ...rowsOf('mailbox_messages', conversation?.message_ids ?? [])]
  },
  async apply(context, payload) {
    const { conversationId, action } = payload
    const conversation = await readConversation(context, conversationId)
    if (!conversation) {
      if (context.delivered) return { outboxPayload: payload, value: { updated: 0, from: null } }
      throw new LocalActionError('NOT_FOUND', CONVERSATION_GONE)
    }
    const { message_ids: messageIds, message_count: messageCount, primary_folder: from } = conversation
    const condition = MOVES.includes(action) ? 'NOT is_deleted' : 'true'
    await updateRows(context, mailboxMessages, messageIds, conversationMessageSet[action], condition)
    await updateRows(context, mailThreads, [conversationId], conversationProjectionSet[action](messageCount))
    return { outboxPayload: payload, value: { updated: messageIds.length, from } }
  },
})

const CONVERSATION_GONE = 'This conversation is no longer available.'

/** A conversation that is still shown, with its mails. Drafts and scheduled replies don't move with the others. */
async function readConversation({ localDb, userId, workspaceId }: LocalMutationContext, id: string) {
  const { rows } = await localDb.query<{ message_count: number; primary_folder: string | null; message_ids: string[] }>(
    `SELECT message_count, primary_folder, ARRAY (
       SELECT message.id FROM mailbox_messages AS message
       WHERE message.user_id = thread.user_id AND message.workspace_id = thread.workspace_id
         AND message.connection_id = thread.connection_id AND NOT is_draft AND folder NOT IN ('drafts', 'scheduled')
         AND (conversation_id = thread.id OR (conversation_id IS NULL AND message.thread_id = thread.thread_id))
     ) AS message_ids
     FROM mail_threads AS thread
     WHERE id = $1 AND user_id = $2 AND workspace_id = $3 AND superseded_by IS NULL AND NOT EXISTS (
       SELECT FROM provider_connections AS connection
       WHERE connection.id = thread.connection_id AND connection.user_id = thread.user_id
         AND connection.workspace_id = thread.workspace_id AND deactivated_at IS NOT NULL
     )`,
    [id, userId, workspaceId],
  )
  return rows[0] ?? null
}
