import { pressable } from '@zenqo/ui/buttons/button-variants.ts'
import { onSingleClick } from '@zenqo/ui/buttons/single-click.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { Ref } from 'react'

const SendGlyph = SEMANTIC_ICONS['action.submit']
const CIRCLE = `${pressable} size-8 rounded-pill`
const ACTIVE = 'bg-ink-1 text-ink-inverse hover:bg-ink-2'

interface CircleButtonProps {
  onClick: () => void
  className?: string | undefined
  tabIndex?: number | undefined
}

export interface SendButtonProps extends CircleButtonProps {
  ref?: Ref<HTMLButtonElement>
  /** Whether there is something to send. An inactive button keeps its tooltip. */
  on: boolean
  /** Called by a press while it is inactive. */
  onInactiveClick?: () => void
  busy?: boolean | undefined
  label: string
  title: string
}

export const SendButton = ({
  ref,
  on,
  busy = false,
  label,
  title,
  onClick,
  onInactiveClick,
  className,
  tabIndex,
}: SendButtonProps) => (
  <button
    ref={ref}
    type="button"
    aria-label={label}
    aria-disabled={!on || busy}
    aria-busy={busy}
    title={title}
    tabIndex={tabIndex}
    onClick={on && !busy ? onSingleClick(onClick) : onInactiveClick}
    className={cn(CIRCLE, on || busy ? ACTIVE : 'bg-tab-pill text-ink-4', className)}
  >
    {busy ? (
      <span className="size-3.5 animate-[spin_800ms_linear_infinite] rounded-pill border-2 border-current border-r-transparent motion-reduce:[animation-duration:2400ms]" />
    ) : (
      <SendGlyph size={16} />
    )}
  </button>
)

export const StopButton = ({ className, ...attributes }: CircleButtonProps) => (
  <button
    type="button"
    aria-label="Stop generating"
    title="Stop"
    className={cn(CIRCLE, ACTIVE, className)}
    {...attributes}
  >
    <span className="size-2.5 rounded-[2px] bg-current" />
  </button>
)
