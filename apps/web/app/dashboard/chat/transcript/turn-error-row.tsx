import { Button } from '@zenqo/ui/buttons/button.tsx'
import { TURN_STOP_SENTENCES } from '../../chat-session/turn-stop.ts'

export const TURN_FAILED_COPY = "That didn't go through."
export const TRY_AGAIN_COPY = 'Try again'
export const DELETE_COPY = 'Delete'

interface TurnErrorRowProps {
  onRetry?: (() => void) | undefined
  onDelete?: (() => void) | undefined
  /** The chat's error sentence. A stop sentence is left to the stop line. */
  detail?: string | null | undefined
}

export function TurnErrorRow({ onRetry, onDelete, detail }: TurnErrorRowProps) {
  return (
    <div role="status" data-thread-error="">
      <p className="flex flex-wrap items-baseline gap-x-2 text-ink-2">
        {TURN_FAILED_COPY}
        {onRetry && (
          <Button variant="link" className="text-[1em] font-medium" onClick={() => onRetry()}>
            {TRY_AGAIN_COPY}
          </Button>
        )}
        {onDelete && (
          <Button variant="link" className="text-[1em] font-medium" onClick={() => onDelete()}>
            {DELETE_COPY}
          </Button>
        )}
      </p>
      {detail && !TURN_STOP_SENTENCES.has(detail) && <p className="mt-0.5 text-sm text-ink-3">{detail}</p>}
    </div>
  )
}
