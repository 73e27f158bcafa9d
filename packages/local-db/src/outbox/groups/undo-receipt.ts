import {
  type MutationReceipt,
  mutationReceiptSchema,
  ReceiptUndoLocalEffectsSchema,
} from '@zenqo/contracts/chat/mutation-receipt.ts'
import { z } from 'zod'
import type { AccountScope } from '../../engine/admission/account-scope.ts'
import { pageRequest } from '../../engine/admission/request-admission.ts'
import type { LocalDb } from '../../engine/local-db.ts'

const ACCOUNT_CHANGED = 'Your account changed. Reopen the group to see its current state.'
const NOT_VERIFIED = 'Could not verify this undo. Try again.'
const REFUSED = 'Could not undo this change.'

/** Everything in the receipt, or one item of it. */
export type ReceiptUndo = { scope: 'all' } | { itemId: string }

export interface ReceiptOwner extends AccountScope {
  db: Pick<LocalDb, 'transaction'> | null
  /** Whether the user still looks at this account's data. */
  isCurrent: () => boolean
}

const Refusal = z.object({ message: z.string() })
const Undone = z.object({
  ok: z.literal(true),
  receipt: mutationReceiptSchema,
  localEffects: ReceiptUndoLocalEffectsSchema,
})

/**
 * Has the server take back what the assistant did, and takes it out of the mirror at once. Returns the receipt as it is
 * then; fails with a text for people to read.
 */
export async function undoGroupReceipt(
  receipt: MutationReceipt,
  input: ReceiptUndo,
  owner: ReceiptOwner,
  request = pageRequest,
): Promise<MutationReceipt> {
  const { userId, workspaceId, db, isCurrent } = owner
  const assertCurrent = () => {
    if (!isCurrent()) throw new Error(ACCOUNT_CHANGED)
  }
  assertCurrent()
  const response = await request(`/api/chat/actions/receipts/${encodeURIComponent(receipt.receiptId)}/undo`, {
    method: 'POST',
    headers: {
      'content-type': 'application/json',
      'x-zenqo-expected-user-id': userId,
      'x-zenqo-expected-workspace-id': workspaceId,
    },
    body: JSON.stringify(input),
  })
  // A lost connection arrives as a plain-text 502.
  const body: unknown = await response.json().catch(() => null)
  assertCurrent()
  if (typeof body !== 'object' || body === null) throw new Error(NOT_VERIFIED)
  if (!response.ok || !('ok' in body) || body.ok !== true) {
    throw new Error(Refusal.safeParse(body).data?.message ?? REFUSED)
  }
  const { data: undone } = Undone.safeParse(body)
  if (!undone || !isAnswerTo(receipt, undone, owner)) throw new Error(NOT_VERIFIED)

  const removed = undone.localEffects.removedGroupMemberships
  if (db && removed.length > 0) {
    await db.transaction(async transaction => {
      assertCurrent()
      await transaction.query(
        `DELETE FROM contact_list_members AS member USING contact_lists AS list
         WHERE member.id = ANY ($1::uuid[]) AND member.list_id = $2 AND list.id = member.list_id
           AND (member.user_id, member.workspace_id) = ($3, $4) AND (list.user_id, list.workspace_id) = ($3, $4)`,
        [removed.map(({ memberId }) => memberId), receipt.subject.id, userId, workspaceId],
      )
      assertCurrent()
    })
    assertCurrent()
  }
  return undone.receipt
}

/** Memberships go only where people had been added to this very group. */
function isAnswerTo(asked: MutationReceipt, { receipt, localEffects }: z.infer<typeof Undone>, owner: AccountScope) {
  const { action, subject, items } = receipt
  const isSame =
    receipt.receiptId === asked.receiptId &&
    action === asked.action &&
    subject.id === asked.subject.id &&
    localEffects.receiptId === asked.receiptId &&
    localEffects.userId === owner.userId &&
    localEffects.workspaceId === owner.workspaceId
  const { removedGroupMemberships: removed } = localEffects
  const mayRemove =
    action === 'group.add_members' &&
    subject.type === 'group' &&
    items.some(({ status }) => status === 'undone') &&
    removed.every(({ groupId }) => groupId === subject.id)
  return isSame && (removed.length === 0 || mayRemove)
}
