/*
 * Keeps each conversation's row in step with its mails. Code that has changed mails passes them to
 * refreshConversations, which sums up the conversations anew from the stored mails instead of
 * adjusting the old figures. The mails must therefore be written first, in the same transaction.
 */
import type { Transaction } from '@electric-sql/pglite'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { LocalMutationContext } from '@zenqo/local-db/outbox/operations/operation.ts'
import { updateRows } from '@zenqo/local-db/outbox/operations/write-rows.ts'
import { mailThreads } from '@zenqo/local-db/schema/tables/mail/mail-threads.ts'
import { summarize, type SummedMail } from './summarize.ts'

/** Lets the server write rows with the client's helpers. */
export const writeContext = (
  transaction: Transaction,
  { userId, workspaceId }: AccountScope,
  now: number,
): LocalMutationContext => ({ userId, workspaceId, localDb: transaction, intentCreatedAt: now, delivered: null })

/** Recomputes the rows of these mails' conversations. A conversation without mails is deleted. */
export async function refreshConversations(
  context: LocalMutationContext,
  mails: readonly { conversation_id: string | null }[],
) {
  // Several mails of one conversation cause a single refresh, and mails without a conversation are
  // skipped.
  const ids = new Set(mails.map(mail => mail.conversation_id))
  for (const id of ids) if (id) await refreshConversation(context, id)
}

async function refreshConversation(context: LocalMutationContext, id: string) {
  const { rows } = await context.localDb.query<SummedMail & { snoozed_until: Date | null; was_snoozed: boolean }>(
    `SELECT m.id, m.folder, m.from_email, m.from_name, m.from_contact_id, m.to_recipients, m.snippet, m.is_read,
       m.is_starred, m.is_outbound, m.has_attachments, m.received_at, m.snoozed_until,
       t.primary_folder = 'snoozed' AS was_snoozed
     FROM mail_threads t JOIN mailbox_messages m ON m.user_id = t.user_id AND m.thread_id = t.thread_id
     WHERE t.id = $1 AND m.conversation_id = t.id AND NOT m.is_draft ORDER BY m.received_at, m.id`,
    [id],
  )
  // The query leaves out drafts, so a conversation that has nothing else is deleted too.
  if (!rows[0]) return void (await context.localDb.query('DELETE FROM mail_threads WHERE id = $1', [id]))
  // A snoozed conversation also leaves Needs you. A time that was set for another reason stays.
  const snoozedUntil = rows.find(({ folder }) => folder === 'snoozed')?.snoozed_until
  // A snoozed mail gives its time. With none left, null clears the time if the row still says
  // snoozed, and otherwise undefined leaves it as it is.
  const hiddenUntil = snoozedUntil ?? (rows[0].was_snoozed ? null : undefined)
  await updateRows(context, mailThreads, [id], { ...summarize(rows), needs_you_hidden_until: hiddenUntil })
}

/** Brings the mails whose snooze is over back to the inbox. */
export async function wakeSnoozedMail(context: LocalMutationContext) {
  // A snooze that ends at this very moment counts as over.
  const { rows } = await context.localDb.query<{ conversation_id: string | null }>(
    `UPDATE mailbox_messages SET folder = 'inbox', snoozed_until = NULL, updated_at = $2
     WHERE user_id = $1 AND folder = 'snoozed' AND snoozed_until <= $2 RETURNING conversation_id`,
    [context.userId, new Date(context.intentCreatedAt)],
  )
  // The conversations' rows still say snoozed here, which is how the refresh knows that it has to
  // clear their hidden time.
  await refreshConversations(context, rows)
}
