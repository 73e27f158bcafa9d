import type { Transaction } from '@electric-sql/pglite'
import type { ReceiptUndoRequest } from '@zenqo/contracts/chat/mutation-receipt.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { queryRows } from '../../../database/query.ts'
import { runStep, type Step } from './changes.ts'
import { type ItemStatus, readReceipt, setReceiptStatus } from './receipts.ts'

/** Reverses one item of a receipt, or all that are still in effect. Returns null when there is no such receipt. */
export async function undoReceipt(
  transaction: Transaction,
  account: AccountScope,
  receiptId: string,
  request: ReceiptUndoRequest,
) {
  const before = await readReceipt(transaction, account, receiptId)
  if (!before) return null
  const removedGroupMemberships: { memberId: unknown; groupId: string }[] = []

  async function undoItem(itemId: string): Promise<ItemStatus> {
    const [inverse] = await queryRows(
      transaction,
      sql<{ name: Step[0]; payload: Step[1] }>`SELECT inverse_action AS name, inverse_params AS payload
        FROM agent_action_receipt_items WHERE public_id = ${itemId}`,
    )
    const { name, payload } = inverse!
    if (await runStep(transaction, account, [name, payload])) return 'failed'
    if (name === 'group.removeMember')
      removedGroupMemberships.push({ memberId: payload.memberId, groupId: before!.subject.id })
    return 'undone'
  }

  const statuses: ItemStatus[] = []
  for (const { itemId, status, undo } of before.items) {
    if (!undo || ('itemId' in request && request.itemId !== itemId)) {
      statuses.push(status)
      continue
    }
    statuses.push(undo.available ? await undoItem(itemId) : 'expired')
    await queryRows(
      transaction,
      sql`UPDATE agent_action_receipt_items SET status = ${statuses.at(-1)}, updated_at = now() WHERE public_id = ${itemId}`,
    )
  }
  await setReceiptStatus(transaction, receiptId, statuses)
  const { userId, workspaceId } = account
  return {
    ok: true,
    receipt: (await readReceipt(transaction, account, receiptId))!,
    localEffects: { version: 1, receiptId, userId, workspaceId, removedGroupMemberships },
  }
}
