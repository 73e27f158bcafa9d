/*
 * Undoes the additions that a receipt records, wholly or for one item, within the caller's
 * transaction. Items are marked first, and the contacts that this update returns decide which
 * memberships are deleted. The receipt's own status is then worked out from all its items, and the
 * answer holds the receipt as it is now together with the memberships removed.
 */
import type { Transaction } from '@electric-sql/pglite'
import type { MutationReceipt } from '@zenqo/contracts/chat/mutation-receipt.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'

interface Item {
  itemId: string
  entity: { type: string; id: string; label: string }
  status: MutationReceipt['items'][number]['status']
}

/** Takes people out of a group again whom the assistant has added. Without an item, all of them. */
export async function undoReceipt(
  transaction: Transaction,
  receiptId: string,
  itemId: string | null,
  { userId, workspaceId }: AccountScope,
) {
  const { rows: receipts } = await transaction.query<{ id: number; action: string; subject: { id: string } }>(
    `SELECT id, action_key AS action, subject FROM agent_action_receipts
     WHERE public_id = $1 AND user_id = $2 AND workspace_id = $3`,
    [receiptId, userId, workspaceId],
  )
  const [receipt] = receipts
  // A receipt that this account does not have and one of another action both give null, before
  // anything is written.
  if (receipt?.action !== 'group.add_members') return null
  // Only items still applied are returned. A second undo of the same item therefore yields no
  // contacts, and the delete below removes nothing.
  const { rows: undone } = await transaction.query<{ contact_id: string }>(
    `UPDATE agent_action_receipt_items SET status = 'undone', undone_at = now()
     WHERE receipt_id = $1 AND status = 'applied' AND ($2::uuid IS NULL OR public_id = $2)
     RETURNING entity ->> 'id' AS contact_id`,
    [receipt.id, itemId],
  )
  const { rows: removed } = await transaction.query<{ memberId: string; groupId: string }>(
    `DELETE FROM contact_list_members WHERE list_id = $1 AND contact_id = ANY ($2::uuid[]) AND user_id = $3
     RETURNING id AS "memberId", list_id AS "groupId"`,
    [receipt.subject.id, undone.map(row => row.contact_id), userId],
  )
  const { rows: items } = await transaction.query<Item>(
    `SELECT public_id AS "itemId", entity, status FROM agent_action_receipt_items WHERE receipt_id = $1 ORDER BY id`,
    [receipt.id],
  )
  // Of three applied items, undoing one leaves the receipt partially applied; it counts as undone
  // once no item is applied any more.
  const status = items.some(item => item.status === 'applied') ? 'partially_applied' : 'undone'
  await transaction.query('UPDATE agent_action_receipts SET status = $2, updated_at = now() WHERE id = $1', [
    receipt.id,
    status,
  ])
  return {
    ok: true,
    receipt: {
      version: 1,
      kind: 'mutation_receipt',
      receiptId,
      action: receipt.action,
      status,
      subject: receipt.subject,
      items,
      capabilities: ['open'],
    },
    localEffects: { version: 1, receiptId, userId, workspaceId, removedGroupMemberships: removed },
  }
}
