/*
 * Builds a square button for an icon from the shared `pressable` base, a colour for its intent and
 * a size, then wraps it in a tooltip when there is a text for one. The variants yield the classes,
 * and `elementOrChild` turns them and the remaining attributes into the element.
 */
import type { ComponentProps } from 'react'
import { elementOrChild, type AsChild } from '../as-child.tsx'
import { Tooltip, type TooltipProps } from '../layers/tooltip.tsx'
import { cn } from '../styles/class-names.ts'
import { variants, type VariantProps } from '../styles/variants.ts'
import { pressable } from './button-variants.ts'

const NEUTRAL = 'text-ink-3 hover:bg-surface-2 hover:text-ink-1'

/**
 * An icon gets its size from here unless its own class contains "size-": 14 px in the 28 px
 * button, 16 px in the 32 px one.
 */
const iconButtonVariants = variants({
  base: `${pressable} rounded-md`,
  axes: {
    intent: {
      neutral: NEUTRAL,
      confirm: 'text-ink-3 hover:bg-brand/10 hover:text-brand',
      cancel: NEUTRAL,
      danger: 'text-ink-3 hover:bg-danger/10 hover:text-danger',
    },
    size: {
      sm: "size-7 [&_svg:not([class*='size-'])]:size-3.5",
      md: "size-8 [&_svg:not([class*='size-'])]:size-4",
    },
  },
  defaults: { intent: 'neutral', size: 'md' },
})

export interface IconButtonProps extends ComponentProps<'button'>, VariantProps<typeof iconButtonVariants>, AsChild {
  /** Shown on hover and focus. It is also the accessible name, unless `aria-label` gives one. */
  tooltip?: string | undefined
}

export function IconButton({ intent, size, tooltip, className, ...attributes }: IconButtonProps) {
  // The order matters: the caller's attributes follow the defaults, so a given `aria-label` or
  // `type` wins. The default type keeps a click from submitting a surrounding form; with `asChild`
  // it is left out, as the child may be no button.
  const button = elementOrChild('button', {
    ...(tooltip && { 'aria-label': tooltip }),
    ...(attributes.asChild ? {} : { type: 'button' }),
    ...attributes,
    className: cn(iconButtonVariants({ intent, size }), className),
  })
  return tooltip ? <Tooltip content={tooltip}>{button as TooltipProps['children']}</Tooltip> : button
}
