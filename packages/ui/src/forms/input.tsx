/*
 * Holds the look that text fields share and a one-line input built on it. The combobox's trigger
 * and the text area use the same classes, so a change here reaches them too.
 */
import type { ComponentProps } from 'react'
import { cn } from '../styles/class-names.ts'

/** What a text field looks like, whatever its height. */
export const fieldClasses =
  'w-full rounded-(--field-radius) border border-(--field-border) bg-(--field-bg) px-(--field-pad-x) type-body text-ink-1 outline-hidden transition-colors placeholder:text-(--field-placeholder) focus:border-(--field-border-focus) disabled:cursor-not-allowed disabled:opacity-(--state-disabled-opacity) aria-invalid:border-(--field-border-error)'

/**
 * `className` is taken out of the attributes, or the spread would replace the field's classes.
 */
export const Input = ({ type = 'text', className, ...attributes }: ComponentProps<'input'>) => (
  <input
    type={type}
    className={cn(
      fieldClasses,
      'h-(--field-height) py-1 file:mr-3 file:border-0 file:bg-transparent file:text-sm file:font-medium file:text-ink-1 [&[type=file]]:leading-7',
      className,
    )}
    {...attributes}
  />
)
