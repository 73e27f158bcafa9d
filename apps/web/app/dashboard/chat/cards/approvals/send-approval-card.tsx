import type { Approval } from '@zenqo/contracts/chat/approval.ts'
import type { OpenComposer } from '../../message/callbacks.ts'
import { CardError, ChatActionCard, PrimaryButton, QuietButton } from '../card-parts.tsx'
import { useCardStore, useFollowing } from '../use-card-store.ts'
import { ApprovalPreview } from './approval-preview.tsx'
import { isUnderway, NOT_NOW_COPY, statusLabel } from './approval-rules.ts'
import { QueuedActionCard } from './queued-action-card.tsx'
import { createSendApprovalStore } from './send-approval-store.ts'

interface SendApprovalCardProps {
  approval: Approval
  onOpenComposer?: OpenComposer | undefined
}

/** A message that the assistant proposes. The card never sends: that happens in the composer. */
export function SendApprovalCard({ approval: given, onOpenComposer }: SendApprovalCardProps) {
  const [{ approval, busy, error }, store] = useCardStore(given, createSendApprovalStore)
  const { status, title, subject, preview, draftRef, scheduledEmailId } = approval
  useFollowing(scheduledEmailId && isUnderway(status) ? `${scheduledEmailId}:${status}` : null, store.follow)

  if (status !== 'pending' && status !== 'confirming') {
    const cancel = scheduledEmailId ? store.cancelScheduled : undefined
    return <QueuedActionCard approval={approval} error={error} onCancelScheduled={cancel} />
  }
  const footer = status === 'pending' && (
    <>
      <QuietButton disabled={busy} onClick={store.decline}>
        {NOT_NOW_COPY}
      </QuietButton>
      <PrimaryButton
        disabled={busy || !onOpenComposer || !draftRef}
        onClick={onOpenComposer && (() => store.openInComposer(onOpenComposer))}
      >
        Open in composer
      </PrimaryButton>
    </>
  )
  return (
    <ChatActionCard eyebrow={title} title={subject.label} status={statusLabel(status)} footer={footer}>
      <ApprovalPreview preview={preview} />
      <CardError>{error}</CardError>
    </ChatActionCard>
  )
}
