/*
 * Gives the plain text area the shared field look and a minimum height, and lets a person resize
 * it vertically only.
 */
import type { ComponentProps } from 'react'
import { cn } from '../styles/class-names.ts'
import { fieldClasses } from './input.tsx'
import { PlainTextarea } from './plain-textarea.tsx'

export const Textarea = ({ className, ...attributes }: ComponentProps<typeof PlainTextarea>) => (
  <PlainTextarea className={cn(fieldClasses, 'min-h-18 resize-y py-2', className)} {...attributes} />
)
