import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'

const CHANGE = 'Change'

/** The number that the user gave, and the way back to it. */
export const NumberLine = ({
  phone,
  isLarge = false,
  onChange,
}: {
  phone: string
  /** For fingers. Default: false. */
  isLarge?: boolean
  onChange: () => void
}) => (
  <p className={cn('text-ink-3', isLarge ? 'type-body' : 'type-secondary')}>
    <span className="tabular-nums">{phone}</span>
    <span aria-hidden="true"> · </span>
    <button
      type="button"
      className={cn(
        'rounded-sm text-ink-1 underline decoration-ink-4 underline-offset-4',
        isLarge && 'min-h-11',
        focusRing,
      )}
      onClick={onChange}
    >
      {CHANGE}
    </button>
  </p>
)
