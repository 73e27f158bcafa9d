/*
 * Checks that an approval still accepts the decision, then rejects it, records a reported outcome
 * or carries out its effect. The effect's kind picks the path: an action is applied at once, mail
 * and calendar changes are queued, and a LinkedIn message is handed to the client, which reports
 * back with resolve. All of it runs in the shared draft section, so no other decision can come
 * between the check of the status and its change.
 */
import { REVERSIBLE_ACTIONS } from '@zenqo/contracts/chat/action-catalogue.ts'
import type { Approval, ApprovalAnswer, ApprovalDecision } from '@zenqo/contracts/chat/approval.ts'
import { isSameJson } from '@zenqo/contracts/json.ts'
import { HttpError } from '../../http/responses.ts'
import type { AreaContext } from '../area.ts'
import { approvalRecords, changeApproval, type Effect } from './approval-records.ts'
import { calendarOperations } from './calendar/operations.ts'
import { changeDraftState, draftSection, readDraft } from './drafts/drafts.ts'
import { scheduledSends } from './drafts/scheduled-sends.ts'
import { previewOf } from './drafts/send-approval.ts'
import { applyAction } from './receipts/receipts.ts'
import { refuse } from './refuse.ts'

const SEND_OUTCOMES = { sent: 'sent', failed: 'failed', unknown: 'indeterminate' } as const

/** Applies a decision once. A repeat gets 409 with the approval as it is now. */
export const decideApproval = (server: AreaContext, decision: ApprovalDecision): Promise<ApprovalAnswer> =>
  server.shared(draftSection).run(async () => {
    const { approvalId } = decision
    const saved = server.records(approvalRecords).get(approvalId)
    if (!saved) throw refuse('NOT_FOUND', 'This approval no longer exists.')
    const { part, effect } = saved
    // Only a LinkedIn message handed to the client waits for a report. So resolve on a pending
    // approval is refused, and so is confirm on a sending one.
    const awaitsReport = part.action === 'send_dm' && part.status === 'sending'
    if (decision.operation === 'resolve' ? !awaitsReport : part.status !== 'pending') {
      throw refuse('CONFLICT', 'This was already decided.', { approval: part })
    }
    if (decision.operation === 'confirm') return confirm(server, part, effect)

    const status = decision.operation === 'resolve' ? SEND_OUTCOMES[decision.outcome] : 'rejected'
    changeApproval(server, approvalId, { status })
    // A rejection leaves the draft as it was. A reported failure makes it a draft again, so it can
    // be edited and proposed anew; an unknown outcome makes it indeterminate.
    if (effect.kind === 'send' && status !== 'rejected') {
      changeDraftState(server, effect.draftId, { status: status === 'failed' ? 'draft' : status })
    }
    return { ok: true, status }
  })

async function confirm(server: AreaContext, part: Approval, effect: Effect): Promise<ApprovalAnswer> {
  const { approvalId } = part
  switch (effect.kind) {
    case 'apply': {
      const { turnId, action } = effect
      const receipt = await server.database.write(transaction => applyAction(transaction, server.owner, turnId, action))
      const { receiptId } = receipt
      const status = receipt.status === 'failed' ? 'failed' : 'confirmed'
      changeApproval(server, approvalId, { status }, { receiptId })
      return { ok: true, status, receipt }
    }
    case 'send':
      return confirmSend(server, part, effect.draftId)
    case 'calendar': {
      const work = { ...effect.work, approvalId, isReversible: REVERSIBLE_ACTIONS.has(part.action) }
      const operationId = server.shared(calendarOperations).start(work)
      // The start returns before the work runs, so this queued status can't overwrite the final
      // one that the operation sets later.
      changeApproval(server, approvalId, { status: 'queued', operationId })
      return { ok: true, status: 'queued', operationId }
    }
    case 'respond':
      // Saved before the throw below, so an error response uses up the approval as well.
      changeApproval(server, approvalId, { status: effect.thenStatus })
      if (effect.httpStatus !== 200) throw new HttpError(effect.httpStatus, effect.answer)
      return effect.answer
  }
}

async function confirmSend(
  server: AreaContext,
  { approvalId, preview }: Approval,
  draftId: string,
): Promise<ApprovalAnswer> {
  const draft = await readDraft(server, draftId)
  // The user approved the preview, so the draft must still give the same one. A draft that is gone
  // fails here too, with retrySafe false.
  if (draft?.part.status !== 'draft' || !isSameJson(previewOf(draft), preview)) {
    changeApproval(server, approvalId, { status: 'rejected' })
    throw refuse('CONFLICT', 'The draft changed. Reopen it before sending.', {
      retrySafe: draft?.part.status === 'draft',
    })
  }
  if (draft.source.channel === 'linkedin_dm') {
    changeApproval(server, approvalId, { status: 'sending' })
    changeDraftState(server, draftId, { status: 'sending' })
    const params = { contactId: draft.source.contactId, body: draft.part.body, draftId }
    return { ok: true, clientExecute: { action: 'send_dm', params } }
  }
  // Queued first, for its id; if that throws, the approval stays pending.
  const scheduledEmailId = await server.shared(scheduledSends).queue(draft)
  changeApproval(server, approvalId, { status: 'queued', scheduledEmailId })
  return { ok: true, status: 'queued', scheduledEmailId }
}
