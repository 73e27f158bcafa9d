import { approvalAnswerSchema, type Approval, type ApprovalStatus } from '@zenqo/contracts/chat/approval.ts'
import { CARD_ROUTES, type CardServer } from '../card-server.ts'

export const NOT_NOW_COPY = 'Not now'

export type Decision = 'confirm' | 'reject'

const STATUS_LABELS: Record<ApprovalStatus, string> = {
  pending: 'Approval needed',
  confirming: 'Working',
  confirmed: 'Done',
  rejected: 'Cancelled',
  queued: 'Queued',
  sending: 'Sending',
  sent: 'Sent',
  failed: 'Failed',
  needs_device: 'Needs device',
  indeterminate: 'Unconfirmed',
}

const PROGRESS_LABELS: Record<string, string> = {
  mark_spam: 'Moving to spam',
  archive_email: 'Archiving emails',
  snooze_email: 'Snoozing emails',
  star_email: 'Starring emails',
  trash_email: 'Moving emails to trash',
  mark_read: 'Marking emails as read',
  archive_contact: 'Archiving the contact',
  update_contact: 'Saving changes',
  remove_from_list: 'Removing from the group',
  set_intent: 'Saving your goal',
  mark_intent_done: 'Completing your goal',
  add_mission_targets: 'Adding people',
  book_meeting: 'Booking the meeting',
  block_time: 'Blocking time',
  update_meeting: 'Updating the meeting',
  cancel_meeting: 'Cancelling the meeting',
  respond_to_invite: 'Responding to the invitation',
  update_task: 'Updating the task',
  delete_task: 'Deleting the task',
  save_person: 'Saving the person',
  dismiss_person: 'Dismissing the person',
}

export const statusLabel = (status: ApprovalStatus) => STATUS_LABELS[status]
export const actionProgressLabel = (action: string) => PROGRESS_LABELS[action] ?? 'Applying your change'

/** A card never confirms one of these: messages are sent from the composer. */
export const isSendApproval = ({ action, preview }: Approval) =>
  preview.channel !== undefined || action === 'send_email' || action === 'send_dm'

export const isUnderway = (status: ApprovalStatus) => status === 'queued' || status === 'sending'

export const postDecision = (server: CardServer, operation: Decision, { approvalId }: Approval) =>
  server.request(CARD_ROUTES.decide, approvalAnswerSchema, { body: { operation, approvalId } })
