import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { useState } from 'react'
import { TRY_AGAIN_COPY } from '../transcript/turn-error-row.tsx'
import type { Vote } from './callbacks.ts'
import { useCopy } from './use-copy.ts'

/** For controls that show while their message is hovered, or one of them has the keyboard focus. */
export const REVEAL_ON_HOVER =
  'opacity-0 transition-opacity group-hover/message:opacity-100 has-focus-visible:opacity-100 touch:opacity-100'

const RetryIcon = SEMANTIC_ICONS['action.retry']
const VOTES = [
  { score: 1, label: 'Good response', Icon: SEMANTIC_ICONS['action.positiveFeedback'] },
  { score: -1, label: 'Bad response', Icon: SEMANTIC_ICONS['action.negativeFeedback'] },
] as const

export function CopyButton({ text }: { text: string }) {
  const { isCopied, copy } = useCopy()
  const Icon = SEMANTIC_ICONS[isCopied ? 'status.selection' : 'action.copy']
  return (
    <IconButton
      size="sm"
      tooltip={isCopied ? 'Copied' : 'Copy'}
      aria-label={isCopied ? 'Copied response' : 'Copy response'}
      aria-live="polite"
      onClick={() => copy(text)}
    >
      <Icon />
    </IconButton>
  )
}

export const TryAgainButton = ({ onTryAgain }: { onTryAgain: () => void }) => (
  <IconButton size="sm" tooltip={TRY_AGAIN_COPY} onClick={() => onTryAgain()}>
    <RetryIcon />
  </IconButton>
)

interface FeedbackButtonsProps {
  messageId: string
  onVote: (messageId: string, score: Vote) => unknown
}

export function FeedbackButtons({ messageId, onVote }: FeedbackButtonsProps) {
  const [vote, setVote] = useState<Vote | null>(null)
  const toggle = (score: Vote) => {
    if (score === vote) return setVote(null)
    setVote(score)
    onVote(messageId, score)
  }
  return VOTES.map(({ score, label, Icon }) => (
    <IconButton
      key={score}
      size="sm"
      tooltip={label}
      aria-pressed={vote === score}
      onClick={() => toggle(score)}
      className="aria-pressed:bg-surface-2 aria-pressed:text-ink-1"
    >
      <Icon />
    </IconButton>
  ))
}
