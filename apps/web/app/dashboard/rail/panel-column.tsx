import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { ComponentProps } from 'react'

/** A panel's scrolling column of sections. The frame sets `--rail-top-inset` when its back button floats over it. */
export const PanelColumn = ({ className, ...attributes }: ComponentProps<'div'>) => (
  <div
    className={cn(
      'flex h-full min-h-0 flex-col gap-6 overflow-y-auto p-5 pt-[var(--rail-top-inset,20px)] *:shrink-0',
      className,
    )}
    {...attributes}
  />
)
