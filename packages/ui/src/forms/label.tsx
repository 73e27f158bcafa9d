import type { ComponentProps } from 'react'
import { cn } from '../styles/class-names.ts'

/** Names the control given by `htmlFor`, and dims with a disabled control that stands before it. */
export const Label = ({ className, ...attributes }: ComponentProps<'label'>) => (
  <label
    className={cn(
      'text-sm font-medium text-ink-2 peer-disabled:cursor-not-allowed peer-disabled:opacity-(--state-disabled-opacity) peer-data-disabled:cursor-not-allowed peer-data-disabled:opacity-(--state-disabled-opacity)',
      className,
    )}
    {...attributes}
  />
)
