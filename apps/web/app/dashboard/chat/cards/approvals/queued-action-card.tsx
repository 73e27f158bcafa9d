import type { Approval, ApprovalStatus } from '@zenqo/contracts/chat/approval.ts'
import { useSentComposeDraft } from '../../../mailbox/use-draft.ts'
import { CardError, CardLine, LineButton, MutedLine } from '../card-parts.tsx'
import { statusLabel } from './approval-rules.ts'

const OUTCOMES: Partial<Record<ApprovalStatus, string>> = {
  sent: 'Provider confirmed delivery.',
  indeterminate: 'Delivery could not be confirmed. This message will not be retried.',
}

interface QueuedActionCardProps {
  approval: Approval
  error: string | null
  onCancelScheduled?: (() => void) | undefined
}

/** What became of a message after its approval. */
export function QueuedActionCard({ approval, error, onCancelScheduled }: QueuedActionCardProps) {
  const { status, subject, preview, draftRef, scheduledEmailId } = approval
  // The composer rejects the approval when it takes over the mail, and can have sent that since.
  const wasTakenOver = status === 'rejected' && !scheduledEmailId
  const sent = useSentComposeDraft((wasTakenOver && draftRef?.draftId) || null)
  const sentStatus = sent?.scheduled ? 'queued' : 'sent'
  const cancel = status === 'queued' && preview.scheduledFor && onCancelScheduled && (
    <LineButton onClick={onCancelScheduled}>Cancel scheduled send</LineButton>
  )
  return (
    <div aria-live="polite">
      <CardLine action={cancel}>
        <strong className="font-semibold">{statusLabel(sent ? sentStatus : status)}</strong> {subject.label}.
      </CardLine>
      <CardError>{error}</CardError>
      {OUTCOMES[status] && <MutedLine>{OUTCOMES[status]}</MutedLine>}
    </div>
  )
}
