import type { ComponentProps } from 'react'
import { elementOrChild, type AsChild } from '../as-child.tsx'
import { cn } from '../styles/class-names.ts'
import { variants, type VariantProps } from '../styles/variants.ts'
import { pressable } from './button-variants.ts'

const NEUTRAL = 'text-ink-3 hover:bg-surface-2 hover:text-ink-1'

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

export interface IconButtonProps extends ComponentProps<'button'>, VariantProps<typeof iconButtonVariants>, AsChild {}

export function IconButton({ intent, size, className, ...attributes }: IconButtonProps) {
  return elementOrChild('button', {
    ...(attributes.asChild ? {} : { type: 'button' }),
    ...attributes,
    className: cn(iconButtonVariants({ intent, size }), className),
  })
}
