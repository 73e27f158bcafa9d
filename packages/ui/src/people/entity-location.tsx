import type { ComponentProps } from 'react'
import { cn } from '../styles/class-names.ts'

/** Where a person or a company is, under their name. */
export const EntityLocation = ({ className, ...attributes }: ComponentProps<'p'>) => (
  <p
    data-slot="entity-location"
    // The type's own lines would touch when a long place needs two, and lose their descenders when it is truncated.
    className={cn('-my-0.5 type-eyebrow leading-[calc(1em+4px)] wrap-break-word text-ink-3', className)}
    {...attributes}
  />
)
