import type { Approval, ApprovalAnswer, ApprovalStatus } from '@zenqo/contracts/chat/approval.ts'
import type { MutationReceipt } from '@zenqo/contracts/chat/mutation-receipt.ts'
import { UNREACHABLE_COPY, type CardServer } from '../card-server.ts'
import { createCardStore } from '../card-store.ts'
import { isSendApproval, postDecision, type Decision } from './approval-rules.ts'

interface ActionApproval {
  approval: Approval
  /** The result of a confirmed action. */
  receipt: MutationReceipt | undefined
  /** Why the server replaced the approval. */
  notice: string | undefined
  error: string | null
}

function statusAfter(decision: Decision, { status, resolved }: ApprovalAnswer): ApprovalStatus {
  if (decision === 'reject') return 'rejected'
  return status ?? (resolved === 'rejected' ? 'rejected' : 'confirmed')
}

export function createActionApprovalStore(given: Approval, server: CardServer) {
  /** The history then shows the approval as "confirmed", which must not take its receipt and Undo away. */
  const receipts = new Map<string, MutationReceipt>()
  /** Proposals that the server replaced. The history shows them as rejected, and doesn't know what came after. */
  const replaced = new Set<string>()
  const { store, update, run } = createCardStore(given, (approval): ActionApproval => {
    const receipt = approval.status === 'confirmed' ? receipts.get(approval.approvalId) : undefined
    return { approval, receipt, notice: undefined, error: null }
  })
  let lastDecision: Decision = 'confirm'

  async function decide(decision: Decision): Promise<void> {
    const { approval } = store.getState()
    if (approval.status !== 'pending' || isSendApproval(approval)) return
    await run(async () => {
      lastDecision = decision
      update({ notice: undefined })
      const reply = await postDecision(server, decision, approval)
      // The transcript may have moved on meanwhile. An error would hide its outcome behind a dead "Try again".
      const shown = store.getState().approval
      if (shown.approvalId !== approval.approvalId || (shown.status !== 'pending' && !reply?.isAccepted)) return
      if (!reply) return update({ error: UNREACHABLE_COPY })
      const { body } = reply
      if (body.approval) {
        if (body.approval.approvalId !== approval.approvalId) replaced.add(approval.approvalId)
        return update({ approval: body.approval, notice: body.message })
      }
      if (!reply.isAccepted) return update({ error: body.message || `Could not ${decision} this action.` })
      if (body.receipt) receipts.set(approval.approvalId, body.receipt)
      update({ approval: { ...approval, status: statusAfter(decision, body) }, receipt: body.receipt })
    })
  }
  function receive(part: Approval) {
    if (part.status !== 'rejected' || !replaced.has(part.approvalId)) store.receive(part)
  }
  return { ...store, receive, decide, retry: () => decide(lastDecision) }
}
