/*
 * Shows the chosen option in a button that opens a popover with a searchable list. The parent owns
 * the value; this component holds only whether the popover is open and how often it was opened. A
 * choice in the search goes up through `onSelect` and closes the popover, and the new label
 * appears once the parent passes the value back.
 */
import { useId, useRef, useState } from 'react'
import { SEMANTIC_ICONS } from '../icons/semantic-icons.ts'
import { Popover, PopoverContent, PopoverTrigger } from '../layers/popover.tsx'
import { cn } from '../styles/class-names.ts'
import { focusRing } from '../styles/focus-ring.ts'
import { ComboboxSearch, type ComboboxOption } from './combobox-search.tsx'
import { fieldClasses } from './input.tsx'

const ExpandGlyph = SEMANTIC_ICONS['navigation.expand']

interface ComboboxProps {
  /** The value of the chosen option; empty when none is chosen. */
  value: string
  options: readonly ComboboxOption[]
  onSelect: (value: string) => void
  /** Shown while nothing is chosen. */
  placeholder?: string | undefined
  /** Default: "Search…". */
  searchPlaceholder?: string | undefined
  /** Shown when nothing matches the search. Default: "No matches.". */
  emptyLabel?: string | undefined
  ariaLabel?: string | undefined
  id?: string | undefined
  disabled?: boolean | undefined
  className?: string | undefined
}

/** A choice of one among many, with a search. */
export function Combobox({
  value,
  options,
  onSelect,
  placeholder,
  searchPlaceholder,
  emptyLabel,
  ariaLabel,
  id,
  disabled,
  className,
}: ComboboxProps) {
  const [open, setOpen] = useState(false)
  // Each opening begins a search of its own.
  const [openings, setOpenings] = useState(0)
  const listId = useId()
  // Shared by the search, which receives it for its input, and the popover, which puts the focus
  // there on opening.
  const field = useRef<HTMLInputElement>(null)
  const chosen = options.find(option => option.value === value)
  // A value without an option is shown as it is: "nowhere" reads "nowhere". Only an empty one
  // gives way to the placeholder.
  const shown = chosen?.label ?? (value === '' ? placeholder : value)

  // The count is the key of the search, so a new number discards the old query and highlight. It
  // changes on opening only; closing leaves the search mounted as it was.
  const changeOpen = (next: boolean) => {
    if (next) setOpenings(openings + 1)
    setOpen(next)
  }
  const choose = (option: ComboboxOption) => {
    onSelect(option.value)
    setOpen(false)
  }

  // An `aria-label` replaces a button's own text for assistive technology, so the shown value is
  // joined to it, as in "City: City 429". Without a label the text itself remains the name.
  return (
    <Popover open={open} onOpenChange={changeOpen}>
      <PopoverTrigger
        id={id}
        disabled={disabled}
        aria-haspopup="listbox"
        aria-expanded={open}
        aria-controls={open ? listId : undefined}
        aria-label={ariaLabel && [ariaLabel, shown].filter(Boolean).join(': ')}
        className={cn(
          fieldClasses,
          'flex h-(--field-height) items-center justify-between gap-2 text-left',
          focusRing,
          className,
        )}
      >
        <span className={cn('truncate', value === '' && 'text-ink-3')}>{shown}</span>
        <ExpandGlyph size={16} className="shrink-0 text-ink-3" />
      </PopoverTrigger>
      <PopoverContent
        align="start"
        initialFocus={field}
        aria-label={ariaLabel}
        className="flex w-(--anchor-width) flex-col overflow-hidden p-0"
      >
        <ComboboxSearch
          key={openings}
          {...{ field, listId, value, options, searchPlaceholder, emptyLabel, ariaLabel }}
          onChoose={choose}
        />
      </PopoverContent>
    </Popover>
  )
}
