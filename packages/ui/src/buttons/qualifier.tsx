/*
 * Renders a small outlined span in capitals, with the tone deciding its colours and the caller's
 * classes added last. It keeps no state and hands other attributes on to the span.
 */
import type { ComponentProps } from 'react'
import { cn } from '../styles/class-names.ts'
import { variants, type VariantProps } from '../styles/variants.ts'

/**
 * Quiet and danger share a border and differ in the text's colour; only solid fills the
 * background.
 */
const qualifierVariants = variants({
  base: 'inline-flex h-[19px] shrink-0 items-center rounded-pill border px-[7px] text-[10px] leading-none font-medium tracking-[0.06em] uppercase',
  axes: {
    tone: {
      quiet: 'border-hairline-strong text-ink-4',
      solid: 'border-ink-1 bg-ink-1 text-ink-inverse',
      danger: 'border-hairline-strong text-danger',
    },
  },
  defaults: { tone: 'quiet' },
})

interface QualifierProps extends ComponentProps<'span'>, VariantProps<typeof qualifierVariants> {}

/** One short word that qualifies what it stands beside, such as "Early" or "Failed". */
export const Qualifier = ({ tone, className, ...attributes }: QualifierProps) => (
  <span className={cn(qualifierVariants({ tone }), className)} {...attributes} />
)
