/*
 * Moves one archived mail into the snoozed state, and does so in the mailbox, in its thread and in
 * the list of snoozed items at once. The query picks the mail itself, and the values it takes for
 * id and times come from a named random source and from the given `now`.
 */
import { asText, DAY_MS, HOUR_MS, startOfDay } from '../../sample/world/moments.ts'
import { createRandom } from '../../sample/world/random.ts'
import type { DerivedSample } from '../../sample/world/world.ts'

/** Snoozes the oldest archived mail that is alone in its conversation. */
const snoozeOneMail: DerivedSample = async (database, { now }) => {
  // The three writes are one statement: `mail` hands the changed row to the thread update and to
  // the insert, so the three can't disagree. If no archived mail is alone in its conversation,
  // `mail` is empty and nothing is written. The `id` in the ordering settles mails received at the
  // same moment.
  await database.query(
    `WITH mail AS (
       UPDATE mailbox_messages SET folder = 'snoozed', is_archived = false, snoozed_until = $2, updated_at = $3
       WHERE id = (
         SELECT id FROM mailbox_messages AS m WHERE folder = 'archive' AND NOT EXISTS (
           SELECT FROM mailbox_messages WHERE conversation_id = m.conversation_id AND id <> m.id
         ) ORDER BY received_at, id LIMIT 1
       ) RETURNING *
     ), thread AS (
       UPDATE mail_threads SET primary_folder = 'snoozed', needs_you_hidden_until = $2, updated_at = $3
       WHERE id = (SELECT conversation_id FROM mail)
     )
     INSERT INTO snoozed_items (
       id, user_id, workspace_id, entity_type, entity_id, snooze_until, source_title, source_preview, created_at, updated_at
     ) SELECT $1, user_id, workspace_id, 'email', id, $2, subject, snippet, $3, $3 FROM mail`,
    [createRandom('snoozed mail').uuid(), asText(startOfDay(now) + 4 * DAY_MS + 8 * HOUR_MS), asText(now - HOUR_MS)],
  )
}
export default snoozeOneMail
