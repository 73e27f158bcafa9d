import type { Approval, ApprovalStatus } from '@zenqo/contracts/chat/approval.ts'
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
  const { status, subject, preview } = approval
  const cancel = status === 'queued' && preview.scheduledFor && onCancelScheduled && (
    <LineButton onClick={onCancelScheduled}>Cancel scheduled send</LineButton>
  )
  return (
    <div aria-live="polite">
      <CardLine action={cancel}>
        <strong className="font-semibold">{statusLabel(status)}</strong> {subject.label}.
      </CardLine>
      <CardError>{error}</CardError>
      {OUTCOMES[status] && <MutedLine>{OUTCOMES[status]}</MutedLine>}
    </div>
  )
}
