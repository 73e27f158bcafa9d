/*
 * Shows why an action failed, with a retry button if the error is marked as safe to repeat and the
 * caller can repeat it.
 */
import type { ActionError } from '../../chat-session/turns.ts'
import { useIsChatBusy } from '../../chat-session/use-agent-chat.ts'
import { TRY_AGAIN_COPY } from '../transcript/turn-error-row.tsx'
import { CardLine, PrimaryButton } from './card-parts.tsx'

/**
 * A component of its own, so that the busy state is read only where a button is shown.
 */
function RetryButton({ onRetry }: { onRetry: () => void }) {
  const isBusy = useIsChatBusy()
  return (
    <PrimaryButton disabled={isBusy} onClick={onRetry}>
      {TRY_AGAIN_COPY}
    </PrimaryButton>
  )
}

export function ActionErrorCard({ error, onRetry }: { error: ActionError; onRetry?: (() => void) | undefined }) {
  const retry = error.retry === 'safe' && onRetry && <RetryButton onRetry={onRetry} />
  return (
    <div role="status" className="text-ink-2">
      <CardLine action={retry}>{error.message}</CardLine>
    </div>
  )
}
