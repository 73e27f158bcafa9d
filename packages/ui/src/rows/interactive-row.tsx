import type { ComponentProps, ElementType, KeyboardEvent, MouseEvent } from 'react'
import { cn } from '../styles/class-names.ts'
import { focusRing } from '../styles/focus-ring.ts'

const DEFAULT_LABEL = 'Open item'
const NESTED_CONTROLS = 'button, a, input, textarea, select, [role="button"], [role="menuitem"], [data-row-action]'

export interface InteractiveRowProps extends Omit<ComponentProps<'div'>, 'ref'> {
  ref?: ComponentProps<'div'>['ref'] | ComponentProps<'button'>['ref']
  /** What the row renders as; "button" makes the row itself a button. Default: "div". */
  as?: ElementType | undefined
  /** The row's primary action. */
  onActivate?: (() => void) | undefined
  /** Names the primary action. Default: the row's own label, else "Open item". */
  activationLabel?: string | undefined
  /** Default: false. */
  selected?: boolean | undefined
  /** Default: false. */
  disabled?: boolean | undefined
}

/** A row that does one thing wherever it is clicked, and can hold controls of its own. */
export function InteractiveRow({
  as: Element = 'div',
  onActivate,
  activationLabel,
  selected = false,
  disabled = false,
  onClick,
  onKeyDown,
  className,
  children,
  ...attributes
}: InteractiveRowProps) {
  const isButton = Element === 'button'

  const handleClick = (event: MouseEvent<HTMLDivElement>) => {
    onClick?.(event)
    if (event.defaultPrevented || disabled || !isOfRow(event)) return
    if (!isNestedInteractiveTarget(event.target, event.currentTarget)) onActivate?.()
  }
  const handleKey = (event: KeyboardEvent<HTMLDivElement>) => {
    onKeyDown?.(event)
    if (isButton || disabled || event.defaultPrevented || event.target !== event.currentTarget) return
    if (!onActivate || (event.key !== 'Enter' && event.key !== ' ')) return
    event.preventDefault()
    onActivate()
  }

  return (
    <Element
      {...(isButton && { type: 'button', disabled })}
      aria-disabled={disabled || undefined}
      data-interactive-row=""
      data-selected={selected}
      {...attributes}
      onClick={handleClick}
      onKeyDown={handleKey}
      className={cn(
        'group/row relative transition-colors lit:bg-surface-1 lit:[--portrait-stack-ring:var(--surface-1)]',
        isButton && `w-full text-left ${focusRing}`,
        onActivate && !disabled && 'cursor-pointer',
        disabled && 'pointer-events-none opacity-(--state-disabled-opacity)',
        className,
      )}
    >
      {!isButton && onActivate && (
        <button
          type="button"
          data-row-primary-action=""
          aria-label={activationLabel ?? attributes['aria-label'] ?? DEFAULT_LABEL}
          disabled={disabled}
          className={cn('pointer-events-none absolute inset-0 rounded-[inherit] -outline-offset-2', focusRing)}
          onClick={event => {
            event.stopPropagation()
            onActivate()
          }}
        />
      )}
      {children}
    </Element>
  )
}

/** Whether the event came from the row's own elements, not from a layer that was opened in it. */
const isOfRow = ({ target, currentTarget }: MouseEvent) => target instanceof Node && currentTarget.contains(target)

/** Whether a click landed on a control of its own inside the row. */
function isNestedInteractiveTarget(target: EventTarget | null, currentTarget: EventTarget | null): boolean {
  if (!(target instanceof Element) || !(currentTarget instanceof Element)) return false
  const control = target.closest(NESTED_CONTROLS)
  return control !== null && control !== currentTarget && currentTarget.contains(control)
}
