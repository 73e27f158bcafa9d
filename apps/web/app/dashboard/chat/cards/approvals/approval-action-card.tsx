/*
 * Shows an approval through its whole life: the proposal with its decision buttons, progress while
 * the decision is underway, then a receipt, an error or a plain status line. The state lives in a
 * card store, which starts from the given approval and is changed by the user's decisions. The
 * returns in the component are ordered by precedence, so moving one changes what wins. Approvals
 * that send a message go to a card of their own.
 */
import type { Approval } from '@zenqo/contracts/chat/approval.ts'
import type { UndoReceipt } from '../../message/callbacks.ts'
import { useEffect } from 'react'
import { TRY_AGAIN_COPY } from '../../transcript/turn-error-row.tsx'
import { CardLine, ChatActionCard, HiddenStatus, PrimaryButton, QuietButton } from '../card-parts.tsx'
import { ReceiptCard } from '../receipts/receipt-card.tsx'
import { ThinkingIndicator } from '../thinking-indicator.tsx'
import { useCardStore } from '../use-card-store.ts'
import { createActionApprovalStore } from './action-approval-store.ts'
import { PlainBody, PreviewRow, PreviewRows } from './approval-preview.tsx'
import {
  actionProgressLabel,
  isSendApproval,
  isUnderway,
  NOT_NOW_COPY,
  statusLabel,
  type Decision,
} from './approval-rules.ts'
import { SendApprovalCard } from './send-approval-card.tsx'

interface ApprovalActionCardProps {
  /**
   * The approval as the transcript has it. The card may be ahead of it after a decision.
   */
  approval: Approval
  onOutdated?: (() => void) | undefined
  onUndoReceipt?: UndoReceipt | undefined
  onOpenGroup?: ((groupId: string) => void) | undefined
}

/** A change that waits for the user's decision, and then its receipt. */
export function ApprovalActionCard({ approval: given, onOutdated, ...receiptCallbacks }: ApprovalActionCardProps) {
  // This `approval` is the store's, and `given` the transcript's. They differ once a decision is
  // answered or the server replaces the proposal.
  const [{ approval, receipt, notice, busy, error }, store] = useCardStore(given, createActionApprovalStore)
  const { status, title, subject, action, preview } = approval

  // The answer to the confirm was lost. The history has the receipt, and with it the Undo.
  const lacksReceipt = given.status === 'pending' && status === 'confirmed' && !receipt
  // Runs when the flag turns true, for instance when a confirm is answered without a receipt. It
  // turns false again once `given` is no longer pending. An ordinary confirm sets status and
  // receipt in one update, so it doesn't get here.
  useEffect(() => {
    if (lacksReceipt) onOutdated?.()
  }, [lacksReceipt, onOutdated])

  // Stays below the hooks, which must run on every render. The store's `decide` ignores send
  // approvals too.
  if (isSendApproval(approval)) return <SendApprovalCard approval={approval} />
  if (receipt) return <ReceiptCard receipt={receipt} {...receiptCallbacks} />
  // Comes before the error, so a retry shows progress and not the old message. While `busy`, the
  // status can still be pending, hence the label for confirming.
  if (busy || status === 'confirming' || isUnderway(status)) {
    return (
      <div>
        <HiddenStatus>{statusLabel(busy ? 'confirming' : status)}</HiddenStatus>
        <ThinkingIndicator current={actionProgressLabel(action)} />
      </div>
    )
  }
  // A failed decision leaves the approval pending, which lets `retry` repeat the last one, be it a
  // confirm or a reject.
  if (error) {
    return (
      <div role="status" className="text-ink-2">
        <CardLine action={<PrimaryButton onClick={store.retry}>{TRY_AGAIN_COPY}</PrimaryButton>}>{error}</CardLine>
      </div>
    )
  }
  // The decided cases without a receipt, such as a rejection.
  if (status !== 'pending') return <p role="status">{`${statusLabel(status)}.`}</p>
  return (
    <ChatActionCard
      eyebrow={title}
      title={subject.label}
      status={statusLabel(status)}
      footer={<DecisionButtons approval={approval} onDecide={store.decide} />}
    >
      {notice && (
        <p role="status" className="text-[0.9em] text-activity">
          {notice}
        </p>
      )}
      <PreviewRows>
        {preview.fields?.map((field, index) => (
          <PreviewRow key={index} label={field.label} value={field.value} />
        ))}
      </PreviewRows>
      <PlainBody text={preview.body} />
      {/* Without a preview, nothing else would say what the button acts on. */}
      {!preview.fields?.length && !preview.body && <p>{subject.label}</p>}
    </ChatActionCard>
  )
}

interface DecisionButtonsProps {
  approval: Approval
  onDecide: (decision: Decision) => void
}

/**
 * `primaryVerb` comes with the approval, so the confirm button names the action itself.
 */
export const DecisionButtons = ({ approval, onDecide }: DecisionButtonsProps) => (
  <>
    <PrimaryButton onClick={() => onDecide('confirm')}>{approval.primaryVerb}</PrimaryButton>
    <QuietButton onClick={() => onDecide('reject')}>{NOT_NOW_COPY}</QuietButton>
  </>
)
