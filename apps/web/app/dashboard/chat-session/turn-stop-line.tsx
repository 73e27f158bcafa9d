/*
 * Renders the fixed sentence for a stop reason as a small right-aligned paragraph, with the reason
 * and the presentation as data attributes.
 */
import { CHAT_TURN_STOP_COPY, type ChatTurnStopReason } from '@zenqo/contracts/chat/stop-reasons.ts'

interface TurnStopLineProps {
  reason: ChatTurnStopReason
  presentation?: 'page' | 'panel'
}

/** Says under a question why its answer stopped. */
export function TurnStopLine({ reason, presentation = 'page' }: TurnStopLineProps) {
  return (
    <p data-turn-stop={reason} data-presentation={presentation} className="type-caption text-right text-ink-3">
      {CHAT_TURN_STOP_COPY[reason]}
    </p>
  )
}
