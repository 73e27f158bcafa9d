import { Button } from '@zenqo/ui/buttons/button.tsx'
import { onSingleClick } from '@zenqo/ui/buttons/single-click.ts'
import type { Glyph } from '@zenqo/ui/icons/glyph.ts'
import { HoverActionButton } from '@zenqo/ui/rows/hover-action-button.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'

const TONE_CLASSES = {
  neutral: '',
  brand: 'hover:bg-brand-tint hover:text-brand',
  success: 'hover:bg-success-tint hover:text-success',
  warning: 'hover:bg-warning-tint hover:text-warning',
  danger: 'hover:bg-danger-tint hover:text-danger',
}

export interface RowActionButtonProps {
  label: string
  /** The colour on hover. */
  tone?: keyof typeof TONE_CLASSES | undefined
  /** Without an icon the label is shown as text. */
  Icon?: Glyph | undefined
  iconClassName?: string | undefined
  onClick: () => void
  disabled?: boolean | undefined
}

/** A button inside a row; pressing it doesn't activate the row. */
export function RowActionButton(props: RowActionButtonProps) {
  const { label, tone = 'neutral', Icon, iconClassName, onClick, disabled } = props
  if (Icon) {
    return (
      <HoverActionButton
        aria-label={label}
        title={label}
        disabled={disabled}
        className={cn('opacity-100', TONE_CLASSES[tone])}
        onClick={() => onClick()}
      >
        <Icon aria-hidden="true" size={14} className={iconClassName} />
      </HoverActionButton>
    )
  }
  return (
    <Button
      data-row-action=""
      variant="tertiary"
      size="sm"
      disabled={disabled}
      className={cn('max-w-35', TONE_CLASSES[tone])}
      onClick={onSingleClick(event => {
        event.stopPropagation()
        onClick()
      })}
    >
      <span className="truncate leading-5">{label}</span>
    </Button>
  )
}
