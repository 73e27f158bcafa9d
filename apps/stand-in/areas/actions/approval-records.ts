import { CALENDAR_ACTIONS, CHAT_ACTION_CATALOGUE, type ChatActionKey } from '@zenqo/contracts/chat/action-catalogue.ts'
import type { Approval, ApprovalAnswer } from '@zenqo/contracts/chat/approval.ts'
import type { EntityRef } from '@zenqo/contracts/chat/mutation-receipt.ts'
import { defineRecords } from '../../records/records.ts'
import type { AreaContext } from '../area.ts'
import type { CalendarWork } from './calendar/calendar-change.ts'
import type { Action } from './receipts/receipts.ts'

/** What happens when the user confirms. */
export type Effect =
  | { kind: 'apply'; turnId: string; action: Action }
  | { kind: 'send'; draftId: string }
  | { kind: 'calendar'; work: CalendarWork }
  /** For scenes: nothing but this response, after which the approval has `thenStatus`. */
  | { kind: 'respond'; httpStatus: number; answer: ApprovalAnswer; thenStatus: Approval['status'] }

interface SavedApproval {
  part: Approval
  effect: Effect
  /** What became of it once it was confirmed. */
  receiptId?: string
}
export const approvalRecords = defineRecords<SavedApproval>('actions.approvals')

export interface Proposal extends Partial<Pick<Approval, 'draftRef' | 'status'>> {
  action: ChatActionKey
  title: string
  subject: EntityRef
  preview: Approval['preview']
}

/** Keeps an approval for the user to decide, and returns its part. */
export function propose({ records }: AreaContext, effect: Effect, proposal: Proposal): Approval {
  const part: Approval = {
    version: 1,
    kind: 'approval',
    approvalId: crypto.randomUUID(),
    primaryVerb: CHAT_ACTION_CATALOGUE[proposal.action].primaryVerb,
    status: 'pending',
    ...(CALENDAR_ACTIONS.has(proposal.action) && { operationKind: 'calendar' }),
    ...proposal,
  }
  records(approvalRecords).set(part.approvalId, { part, effect })
  return part
}

export function changeApproval(
  { records }: AreaContext,
  approvalId: string,
  changes: Partial<Pick<Approval, 'status' | 'scheduledEmailId' | 'operationId'>>,
  result: Pick<SavedApproval, 'receiptId'> = {},
): Approval {
  const approvals = records(approvalRecords)
  const saved = approvals.get(approvalId)!
  const part = { ...saved.part, ...changes }
  approvals.set(approvalId, { ...saved, ...result, part })
  return part
}

/** The preview of an action that sends no message. */
export const fieldsPreview = (fields: Record<string, string>): Approval['preview'] => ({
  to: [],
  fields: Object.entries(fields).map(([label, value]) => ({ label, value })),
})
