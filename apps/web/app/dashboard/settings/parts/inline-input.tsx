import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { ComponentProps } from 'react'

export interface InlineInputProps extends ComponentProps<'input'> {
  /** Whether this text may go with the page. */
  isSaved?: boolean
}

/** A text field at the end of a row, which looks like the row's value until it is hovered or focused. */
export const InlineInput = ({ isSaved, className, ...attributes }: InlineInputProps) => (
  <input
    {...attributes}
    data-saved-input={isSaved || undefined}
    data-unsaved-input={isSaved === false || undefined}
    className={cn(
      'type-row-dense -mr-2 h-8 w-52 shrink-0 rounded-md border border-transparent px-2 text-right text-ellipsis text-ink-2 outline-hidden transition-colors placeholder:text-(--field-placeholder) focus:border-(--field-border-focus) focus:bg-(--field-bg) focus:text-ink-1 enabled:not-focus:hover:border-(--field-border) disabled:text-ink-3',
      className,
    )}
  />
)
