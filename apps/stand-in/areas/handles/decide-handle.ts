import type { Handle, IdentityCorrectionResult } from '@zenqo/contracts/identity-handles.ts'
import type { Owner } from '../../sample/world/owner.ts'
import { type Reader, type Resolution, resolveHandle } from './resolve-handle.ts'

/** Records a decision on a handle and closes its review item; "pending" takes the decision back and reopens the item. */
export async function decideHandle(
  transaction: Reader,
  owner: Owner,
  handle: Handle,
  resolution: Resolution,
  contactId: string | null,
): Promise<IdentityCorrectionResult> {
  const { userId, workspaceId } = owner
  const { channel, value } = handle
  const { rows } = await transaction.query<{ revision: string }>(
    `INSERT INTO contact_identities AS known (user_id, workspace_id, channel, identifier, resolution, contact_id, source, revision)
     VALUES ($1, $2, $3, $4, $5, $6, 'correction', 1)
     ON CONFLICT (user_id, workspace_id, channel, identifier)
       DO UPDATE SET resolution = $5, contact_id = $6, revision = known.revision + 1, decided_at = now()
     RETURNING revision::text`,
    [userId, workspaceId, channel, value, resolution, contactId],
  )
  await transaction.query(
    `UPDATE identity_review_items SET status = $4, revision = $5, updated_at = clock_timestamp()
     WHERE user_id = $1 AND channel = $2 AND identifier = $3`,
    [userId, channel, value, resolution === 'pending' ? 'open' : 'resolved', rows[0]!.revision],
  )
  const { outcome, revision, person, contactId: resolvedId } = await resolveHandle(transaction, owner, handle)
  const messages = await transaction.query(
    `UPDATE mailbox_messages SET from_contact_id = $3, updated_at = clock_timestamp()
     WHERE user_id = $1 AND from_email = $2 AND NOT is_outbound AND from_contact_id IS DISTINCT FROM $3`,
    [userId, value, resolvedId],
  )
  const attendees = await transaction.query(
    `UPDATE calendar_event_attendees SET contact_id = $3
     WHERE workspace_id = $1 AND email = $2 AND NOT is_self AND contact_id IS DISTINCT FROM $3`,
    [workspaceId, value, resolvedId],
  )
  const projected = { messages: messages.affectedRows ?? 0, attendees: attendees.affectedRows ?? 0, touches: 0 }
  return { handle, outcome, contactId: resolvedId, personId: person?.id ?? null, revision, projected }
}
