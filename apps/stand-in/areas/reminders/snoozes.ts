/*
 * Keeps snoozes and snoozed mails in step on top of the local database. One function marks due
 * snoozes as fired; the other wraps the cancel and reschedule operations, so that the mail behind
 * a snooze is updated after the operation itself has run.
 */
import { SnoozeCancelSchema } from '@zenqo/contracts/operations/snoozes.ts'
import type { LocalMutationContext, Operation } from '@zenqo/local-db/outbox/operations/operation.ts'
import { wakeSnoozedMail } from '../mail/conversations.ts'

/** Ends the snoozes that are due. The mail area's own timer brings their mails back. */
export async function fireDueSnoozes({ localDb, userId, intentCreatedAt }: LocalMutationContext) {
  // Due is measured against the time of the intent, and a snooze for exactly that time counts.
  // Only pending ones match, so a second run doesn't fire them again.
  await localDb.query(
    `UPDATE snoozed_items SET status = 'fired', fired_at = $2, updated_at = $2, sync_version = sync_version + 1
     WHERE user_id = $1 AND status = 'pending' AND snooze_until <= $2`,
    [userId, new Date(intentCreatedAt)],
  )
}

/** A snoozed mail follows its snooze: it returns when that is cancelled, and gets its new time. */
export function withSnoozeEffects(operation: Operation): Operation {
  if (operation.name !== 'snooze.cancel' && operation.name !== 'snooze.reschedule') return operation
  return {
    ...operation,
    async apply(context, payload) {
      const { localDb, userId } = context
      // The cancel schema serves both operations, as only the id is needed here.
      const id = SnoozeCancelSchema.parse(payload).id
      // Looked up before the operation runs, so that the mail is still known if the snooze's row
      // is gone afterwards.
      const { rows } = await localDb.query<{ entity_id: string }>(
        "SELECT entity_id FROM snoozed_items WHERE id = $1 AND user_id = $2 AND entity_type = 'email'",
        [id, userId],
      )
      const outcome = await operation.apply(context, payload)
      // Snoozes of tasks and notes, and ids that aren't this user's, end here with the plain
      // outcome.
      if (!rows[0]) return outcome
      // The mail takes the time that its snooze has now. Where none is left, it takes the time of
      // the intent and so is due at once. This has to come before the call that wakes mails.
      await localDb.query(
        `UPDATE mailbox_messages SET snoozed_until = COALESCE((SELECT snooze_until FROM snoozed_items WHERE id = $1), $3)
         WHERE id = $2 AND user_id = $4 AND folder = 'snoozed'`,
        [id, rows[0].entity_id, new Date(context.intentCreatedAt), userId],
      )
      await wakeSnoozedMail(context)
      return outcome
    },
  }
}
