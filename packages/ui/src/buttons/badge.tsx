import type { ComponentProps } from 'react'
import { cn } from '../styles/class-names.ts'
import { variants, type VariantProps } from '../styles/variants.ts'

export const badgeVariants = variants({
  base: 'inline-flex items-center justify-center gap-1.5 rounded-pill border px-2.5 py-0.5 text-xs font-medium transition-colors',
  axes: {
    variant: {
      neutral: 'border-hairline-strong bg-surface-1 text-ink-2',
      active: 'border-brand-tint-2 bg-brand-tint text-ink-1',
      success: 'border-success/20 bg-success-tint text-ink-2',
      warning: 'border-warning/20 bg-warning-tint text-warning',
      danger: 'border-danger/20 bg-danger-tint text-danger',
    },
  },
  defaults: { variant: 'neutral' },
})

const dotVariants = variants({
  base: 'size-1.5 shrink-0 rounded-pill',
  axes: {
    variant: {
      neutral: 'bg-current',
      active: 'bg-brand',
      success: 'bg-success',
      warning: 'bg-current',
      danger: 'bg-current',
    },
  },
  defaults: { variant: 'neutral' },
})

export interface BadgeProps extends ComponentProps<'span'>, VariantProps<typeof badgeVariants> {
  /** Whether a round dot leads the label. Default: true. */
  showDot?: boolean
}

export function Badge({ variant, showDot = true, className, children, ...attributes }: BadgeProps) {
  return (
    <span className={cn(badgeVariants({ variant }), className)} {...attributes}>
      {showDot && <span aria-hidden="true" className={dotVariants({ variant })} />}
      {children}
    </span>
  )
}
