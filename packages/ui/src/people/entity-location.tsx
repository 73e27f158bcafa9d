import type { ComponentProps } from 'react'
import { cn } from '../styles/class-names.ts'

/** Where a person or a company is, under their name. */
export const EntityLocation = ({ className, ...attributes }: ComponentProps<'p'>) => (
  <p data-slot="entity-location" className={cn('type-eyebrow text-ink-3', className)} {...attributes} />
)
