import type { Transaction } from '@electric-sql/pglite'
import type { DraftSaveSchema } from '@zenqo/contracts/operations/mail.ts'
import { recipients } from '@zenqo/local-db/display/mail.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { mailDraftSave } from '@zenqo/local-db/outbox/operations/mail/drafts.ts'
import type { LocalMutationContext } from '@zenqo/local-db/outbox/operations/operation.ts'
import { insertRow, updateRows } from '@zenqo/local-db/outbox/operations/write-rows.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import type { RowOf } from '@zenqo/local-db/schema/table-row.ts'
import { mailThreads } from '@zenqo/local-db/schema/tables/mail/mail-threads.ts'
import { mailboxMessages } from '@zenqo/local-db/schema/tables/mail/mailbox-messages.ts'
import type { z } from 'zod'
import { createRandom } from '../../sample/world/random.ts'
import type { Owner } from '../../sample/world/owner.ts'
import { refreshConversations, writeContext } from './conversations.ts'
import { noteDraftSave } from './operations.ts'
import { noteMailTouches } from './touches.ts'

/** Mail to this address is refused, so that a failed send can be tried. */
export const REFUSED_ADDRESS = 'nobody@refused.example'

export type Draft = z.output<typeof DraftSaveSchema>
export type SendResult = { ok: true; data: { messageId: string } } | { ok: false; message: string }

type Mail = RowOf<typeof mailboxMessages>
type Sender = AccountScope & Pick<Owner, 'name' | 'contactId'>

/** Writes a draft as `mail.draftSave` does. A mail that has been sent stays as it is. */
export async function saveDraft(transaction: Transaction, account: AccountScope, draft: Draft, now: number) {
  const context = writeContext(transaction, account, now)
  await mailDraftSave.apply(context, draft)
  await noteDraftSave(context, draft.id, draft.connectionId)
}

/** The conversation that a draft answers, or a new one. */
async function conversationFor(context: LocalMutationContext, draft: Mail, sentAt: Date) {
  const { rows } = await context.localDb.query<{ id: string; thread_id: string }>(
    'SELECT id, thread_id FROM mail_threads WHERE user_id = $1 AND workspace_id = $2 AND thread_id = $3 AND connection_id = $4',
    [context.userId, context.workspaceId, draft.thread_id, draft.connection_id],
  )
  if (rows[0]) return rows[0]
  const random = createRandom(draft.id)
  const conversation = { id: random.uuidAt(sentAt.getTime()), thread_id: random.hex(16) }
  await insertRow(context, mailThreads, {
    ...conversation,
    connection_id: draft.connection_id,
    subject_normalized: draft.subject?.replace(/^(?:(?:re|fwd?):\s*)+/i, '').slice(0, 500) || null,
    category: 'conversation',
    needs_you: false,
    waiting: false,
    classified_revision: 1,
    first_message_at: sentAt,
    last_message_at: sentAt,
  })
  return conversation
}

/** Turns a stored draft into sent mail under the same id. Sending it again changes nothing and succeeds. */
export async function sendDraft(
  transaction: Transaction,
  owner: Sender,
  draftId: string,
  now: number,
): Promise<SendResult> {
  const { rows } = await transaction.query<Mail & { account_email: string | null }>(
    `SELECT m.*, c.email AS account_email FROM mailbox_messages m
     LEFT JOIN provider_connections c ON c.id = m.connection_id AND c.deactivated_at IS NULL AND c.state IN ('active', 'degraded')
     WHERE m.id = $1 AND m.user_id = $2 AND m.workspace_id = $3`,
    [draftId, owner.userId, owner.workspaceId],
  )
  const draft = rows[0]
  const sent = { ok: true, data: { messageId: draftId } } as const
  if (draft?.is_outbound && !draft.is_draft) return sent
  if (!draft?.is_draft) return { ok: false, message: 'This draft no longer exists.' }
  if (!draft.account_email) return { ok: false, message: 'Reconnect this account to send mail.' }
  const addressed = (['to', 'cc', 'bcc'] as const).flatMap(role =>
    recipients(draft, `${role}_recipients`).map((recipient, position) => ({ ...recipient, role, position })),
  )
  if (addressed.length === 0) return { ok: false, message: 'Add at least one recipient.' }
  if (addressed.some(({ email }) => email === REFUSED_ADDRESS)) {
    return { ok: false, message: `The mail server refused ${REFUSED_ADDRESS}.` }
  }

  const context = writeContext(transaction, owner, now)
  const sentAt = new Date(now)
  const conversation = await conversationFor(context, draft, sentAt)
  const providerId = draftId.replaceAll('-', '')
  await updateRows(context, mailboxMessages, [draftId], {
    is_draft: false,
    is_outbound: true,
    is_read: true,
    folder: 'sent',
    status: 'sent',
    message_id: providerId,
    provider_message_id: providerId,
    provider_draft_id: null,
    rfc_message_id: `<${providerId}@${draft.account_email.split('@')[1]}>`,
    conversation_id: conversation.id,
    thread_id: conversation.thread_id,
    from_email: draft.account_email,
    from_name: owner.name,
    from_contact_id: owner.contactId,
    scheduled_at: null,
    sent_at: sentAt,
    received_at: sentAt,
  })
  await transaction.query(
    `INSERT INTO message_recipients (message_id, role, email, name, position, contact_id)
     SELECT $1, r.role, r.email, r.name, r.position,
       (SELECT id FROM contacts WHERE user_id = $2 AND primary_email = r.email LIMIT 1)
     FROM json_to_recordset($3) AS r (role text, email text, name text, position int)`,
    [draftId, owner.userId, JSON.stringify(addressed)],
  )
  await noteMailTouches(transaction, owner, sql`m.id = ${draftId}`)
  await refreshConversations(context, [{ conversation_id: conversation.id }])
  return sent
}
