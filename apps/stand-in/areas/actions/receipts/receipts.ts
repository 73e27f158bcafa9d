import type { Transaction } from '@electric-sql/pglite'
import type { EntityRef, MutationReceipt } from '@zenqo/contracts/chat/mutation-receipt.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { ownedBy, type Queryable, queryRows } from '../../../database/query.ts'
import { asText, DAY_MS } from '../../../sample/world/moments.ts'
import { type Change, runStep } from './changes.ts'

const UNDO_WINDOW_MS = 7 * DAY_MS

export type ItemStatus = MutationReceipt['items'][number]['status']

/** Something that the assistant does at once, or once the user has confirmed it. */
export interface Action {
  /** Such as "task.create". */
  action: string
  subject: EntityRef
  changes: Change[]
  /** Both by default. */
  capabilities?: MutationReceipt['capabilities']
  undoWindowMs?: number
}

/** Makes the changes, and keeps a receipt by which they can be undone. `turnId` names the turn that led to them. */
export async function applyAction(
  transaction: Transaction,
  account: AccountScope,
  turnId: string,
  { action, subject, changes, capabilities = ['open', 'undo_all'], undoWindowMs = UNDO_WINDOW_MS }: Action,
): Promise<MutationReceipt> {
  const [receipt] = await queryRows(
    transaction,
    sql<{ id: number; receiptId: string }>`WITH call AS (
        INSERT INTO agent_tool_calls (agent_run_id, workspace_id, tool_name, tier, status, args_json)
        VALUES (${turnId}, ${account.workspaceId}, 'take_action', 'instant_receipt', 'completed', ${JSON.stringify({ action })})
        RETURNING id
      )
      INSERT INTO agent_action_receipts (user_id, workspace_id, agent_tool_call_id, action_key, subject, capabilities, expires_at)
      SELECT ${account.userId}, ${account.workspaceId}, id, ${action}, ${JSON.stringify(subject)},
        ${JSON.stringify(capabilities)}, ${asText(Date.now() + undoWindowMs)} FROM call
      RETURNING id, public_id AS "receiptId"`,
  )
  const statuses: ItemStatus[] = []
  for (const { entity, apply, undo } of changes) {
    const refusal = apply ? await runStep(transaction, account, apply) : null
    const status = refusal ? 'failed' : 'applied'
    statuses.push(apply ? status : 'already_present')
    await queryRows(
      transaction,
      sql`INSERT INTO agent_action_receipt_items (receipt_id, entity, status, inverse_action, inverse_params, error_message)
        VALUES (${receipt!.id}, ${JSON.stringify(entity)}, ${statuses.at(-1)}, ${undo?.[0] ?? null},
          ${undo ? JSON.stringify(undo[1]) : null}, ${refusal && 'It could not be saved'})`,
    )
  }
  await setReceiptStatus(transaction, receipt!.receiptId, statuses)
  return (await readReceipt(transaction, account, receipt!.receiptId))!
}

export const setReceiptStatus = (on: Queryable, receiptId: string, items: readonly ItemStatus[]) =>
  queryRows(
    on,
    sql`UPDATE agent_action_receipts SET status = ${statusOf(items)}, updated_at = now() WHERE public_id = ${receiptId}`,
  )

function statusOf(items: readonly ItemStatus[]): MutationReceipt['status'] {
  const isInEffect = items.includes('applied') || items.includes('expired')
  if (items.includes('undone')) return isInEffect ? 'partially_applied' : 'undone'
  if (items.includes('failed')) return isInEffect ? 'partially_applied' : 'failed'
  return 'applied'
}

export async function readReceipt(
  on: Queryable,
  account: AccountScope,
  receiptId: string,
): Promise<MutationReceipt | null> {
  type Head = { id: number; action: string; subject: EntityRef; expiresAt: Date | null } & Pick<
    MutationReceipt,
    'status' | 'capabilities'
  >
  const [head] = await queryRows(
    on,
    sql<Head>`SELECT id, action_key AS action, status, subject, capabilities, expires_at AS "expiresAt"
      FROM agent_action_receipts r WHERE public_id = ${receiptId} AND ${ownedBy(account, 'r')}`,
  )
  if (!head) return null
  const { id, expiresAt, ...fields } = head
  const items = await queryRows(
    on,
    sql<{ itemId: string; entity: EntityRef; status: ItemStatus; message: string | null; hasUndo: boolean }>`
      SELECT public_id AS "itemId", entity, status, error_message AS message, inverse_action IS NOT NULL AS "hasUndo"
      FROM agent_action_receipt_items WHERE receipt_id = ${id} ORDER BY id`,
  )
  const undo = {
    available: !expiresAt || expiresAt.getTime() > Date.now(),
    expiresAt: expiresAt?.toISOString() ?? null,
  }
  return {
    version: 1,
    kind: 'mutation_receipt',
    receiptId,
    ...fields,
    items: items.map(({ message, hasUndo, ...item }) => ({
      ...item,
      ...(message && { message }),
      ...(hasUndo && item.status === 'applied' && { undo }),
    })),
  }
}
