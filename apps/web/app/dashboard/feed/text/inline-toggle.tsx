import { onSingleClick } from '@zenqo/ui/buttons/single-click.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import type { ReactNode } from 'react'

interface InlineToggleProps {
  expanded: boolean
  onToggle: () => void
  children: ReactNode
}

/** A small text button that unfolds something inside a row. */
export const InlineToggle = ({ expanded, onToggle, children }: InlineToggleProps) => (
  <button
    type="button"
    aria-expanded={expanded}
    className={cn(
      'type-caption mt-1 flex items-center gap-1 rounded-xs font-medium text-ink-3 hover:text-ink-1 pointer-coarse:min-h-11',
      focusRing,
    )}
    onClick={onSingleClick(onToggle)}
  >
    {children}
  </button>
)
