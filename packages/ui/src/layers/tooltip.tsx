import { cloneElement, useId, type HTMLAttributes, type ReactElement, type ReactNode } from 'react'
import { cn } from '../styles/class-names.ts'

const SIDES = {
  top: '[position-area:top]',
  right: '[position-area:right]',
  bottom: '[position-area:bottom]',
  left: '[position-area:left]',
} as const

export interface TooltipProps {
  /** For the eye alone: the control has a name of its own. */
  content: ReactNode
  /** Default: "top". */
  side?: keyof typeof SIDES
  /** Whether none shows. Default: false. */
  disabled?: boolean
  className?: string | undefined
  /** A button or a link. */
  children: ReactElement<HTMLAttributes<HTMLElement>>
}

const placeOf = ({ clientX, clientY }: PointerEvent) => `${Math.round(clientX)} ${Math.round(clientY)}`

/** Once its control is pressed, a tooltip stays away until the pointer has moved off it and come back. */
function hideOnPress(tooltip: HTMLElement | null) {
  const control = document.querySelector<HTMLElement>(`[interestfor="${tooltip?.id}"]`)
  if (!tooltip || !control) return undefined
  const controller = new AbortController()
  const { signal } = controller
  let pressedAt: string | null = null
  function handlePress(event: PointerEvent) {
    pressedAt = placeOf(event)
    tooltip?.hidePopover()
  }
  /** A dialog that opens over the control and closes again makes a resting pointer leave and enter it, too. */
  function handleCrossing(event: PointerEvent) {
    if (placeOf(event) !== pressedAt) pressedAt = null
  }
  control.addEventListener('pointerdown', handlePress, { signal })
  control.addEventListener('pointerleave', handleCrossing, { signal })
  control.addEventListener('pointerenter', handleCrossing, { signal })
  function keepHidden(event: Event) {
    if (pressedAt !== null) event.preventDefault()
  }
  tooltip.addEventListener('interest', keepHidden, { signal })
  return () => controller.abort()
}

/** Names a control while it is pointed at or has the focus of the keyboard. The browser shows it, and places it. */
export function Tooltip({ content, side = 'top', disabled = false, className, children }: TooltipProps) {
  const id = useId()
  if (disabled) return children
  return (
    <>
      {cloneElement(children, { ['interestfor' as string]: id })}
      <span
        id={id}
        ref={hideOnPress}
        popover="hint"
        aria-hidden="true"
        className={cn(
          'zenqo-tooltip zenqo-motion-fade type-caption m-1 rounded-md border border-hairline bg-surface-3 px-2 py-1 whitespace-nowrap text-ink-1 shadow-popover [position-try-fallbacks:flip-block,flip-inline]',
          SIDES[side],
          className,
        )}
      >
        {content}
      </span>
    </>
  )
}
