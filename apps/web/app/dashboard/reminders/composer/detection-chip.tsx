import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { Tooltip } from '@zenqo/ui/layers/tooltip.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import type { ReactNode } from 'react'

const CloseGlyph = SEMANTIC_ICONS['action.close']

export interface DetectionChipProps {
  kind: 'date' | 'priority'
  value: string
  mark: ReactNode
  onRemove: () => void
}

/** Something that was recognized in the text. A click takes it for plain text again. */
export const DetectionChip = ({ kind, value, mark, onRemove }: DetectionChipProps) => (
  <Tooltip content={`Remove detected ${kind}`}>
    <button
      type="button"
      aria-label={`Remove detected ${kind} ${value}`}
      className={cn(
        'type-caption flex h-6 items-center gap-1.5 rounded-pill bg-surface-2 pr-1.5 pl-2.5 text-ink-2 transition-colors hover:bg-surface-3',
        focusRing,
      )}
      onClick={onRemove}
    >
      {mark}
      <span className="first-letter:uppercase">{value}</span>
      <CloseGlyph aria-hidden="true" size={12} className="text-ink-4" />
    </button>
  </Tooltip>
)
