import type { ComponentProps } from 'react'
import { cn } from '../styles/class-names.ts'
import { fieldClasses } from './input.tsx'

export const Textarea = ({ className, ...attributes }: ComponentProps<'textarea'>) => (
  <textarea className={cn(fieldClasses, 'min-h-18 resize-y py-2', className)} {...attributes} />
)
