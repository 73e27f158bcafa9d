import { Button } from '@zenqo/ui/buttons/button.tsx'
import { onSingleClick } from '@zenqo/ui/buttons/single-click.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'

const COPY = { show: 'Show quoted text', hide: 'Hide quoted text' }

export interface QuoteToggleProps {
  expanded: boolean
  onToggle: () => void
  className?: string
}

/** Folds and unfolds the quoted history under a mail. */
export function QuoteToggle({ expanded, onToggle, className }: QuoteToggleProps) {
  return (
    <Button
      variant="neutral"
      size="icon"
      aria-label={expanded ? COPY.hide : COPY.show}
      aria-expanded={expanded}
      onClick={onSingleClick(onToggle)}
      className={cn('size-7 self-start', className)}
    >
      ···
    </Button>
  )
}
