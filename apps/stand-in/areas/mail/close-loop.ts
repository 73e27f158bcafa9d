import type { LocalMutationContext } from '@zenqo/local-db/outbox/operations/operation.ts'

/** Closes an open loop, and takes its conversation out of Needs you with the last one. False when it isn't open. */
export async function closeLoop(context: LocalMutationContext, loopId: string, threadId: string): Promise<boolean> {
  const { localDb, userId, workspaceId } = context
  const now = new Date(context.intentCreatedAt)
  const { rows } = await localDb.query(
    `UPDATE ledger_items SET status = 'closed', close_reason = 'user', closed_at = $5, updated_at = $5
     WHERE id = $1 AND thread_id = $2 AND user_id = $3 AND workspace_id = $4 AND status = 'open' RETURNING id`,
    [loopId, threadId, userId, workspaceId, now],
  )
  if (rows.length === 0) return false
  await localDb.query(
    `UPDATE mail_threads SET needs_you = false, act_type = NULL, act_source_message_id = NULL, act_expires_at = NULL,
       updated_at = $2
     WHERE id = $1 AND NOT EXISTS (SELECT FROM ledger_items WHERE thread_id = $1 AND direction = 'you_owe' AND status = 'open')`,
    [threadId, now],
  )
  return true
}
