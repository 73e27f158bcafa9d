/*
 * Renders a span whose colours follow its tone, neutral unless told otherwise. The caller's
 * classes are joined to the variant's, and other attributes go to the span as they are.
 */
import type { ComponentProps } from 'react'
import { cn } from '../styles/class-names.ts'
import { variants, type VariantProps } from '../styles/variants.ts'

/**
 * The activity tone mixes its background from the CSS variable `--activity`, which has to be set
 * where the pill stands.
 */
const pillVariants = variants({
  base: 'inline-flex shrink-0 items-center rounded-md px-1.5 py-0.5 font-sans text-2xs leading-3.5 font-medium uppercase select-none',
  axes: {
    tone: {
      neutral: 'bg-surface-2 text-ink-3',
      activity: 'bg-[color-mix(in_oklch,var(--activity)_16%,transparent)] text-activity',
    },
  },
  defaults: { tone: 'neutral' },
})

interface PillProps extends ComponentProps<'span'>, VariantProps<typeof pillVariants> {}

/** A small label beside a title. */
export function Pill({ tone, className, ...attributes }: PillProps) {
  return <span className={cn(pillVariants({ tone }), className)} {...attributes} />
}
