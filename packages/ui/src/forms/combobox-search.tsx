/*
 * Filters a list of options by a typed text and lets the user choose one by key or pointer. The
 * focus stays in the input, while `active` marks the current option and `aria-activedescendant`
 * tells assistive technology which one that is. Typing narrows the list and goes back to its top;
 * arrows, Home, End and pointer moves change `active`; Enter or a click hands the option to
 * `onChoose`. The chosen value itself belongs to the caller.
 */
import { useState, type KeyboardEvent, type Ref } from 'react'
import { SEMANTIC_ICONS } from '../icons/semantic-icons.ts'
import { cn } from '../styles/class-names.ts'
import { Input } from './input.tsx'

const ChosenGlyph = SEMANTIC_ICONS['status.selection']

/** The most options that are listed at once; a search finds the others. */
export const VISIBLE_CAP = 200

export interface ComboboxOption {
  readonly value: string
  readonly label: string
}

interface ComboboxSearchProps {
  field: Ref<HTMLInputElement>
  /**
   * Also the prefix of the options' ids, so it must be unique in the page.
   */
  listId: string
  /** The value of the chosen option. */
  value: string
  options: readonly ComboboxOption[]
  onChoose: (option: ComboboxOption) => void
  searchPlaceholder?: string | undefined
  emptyLabel?: string | undefined
  ariaLabel?: string | undefined
}

/** What a combobox shows while it is open: a search field that keeps the focus, and the list that its keys move in. */
export function ComboboxSearch({
  field,
  listId,
  value,
  options,
  onChoose,
  searchPlaceholder = 'Search…',
  emptyLabel = 'No matches.',
  ariaLabel,
}: ComboboxSearchProps) {
  const [query, setQuery] = useState('')
  // An index into the filtered list, not into `options`. It is separate from the chosen value,
  // which has the check mark.
  const [active, setActive] = useState(0)
  const listed = matching(options, query)
  // Undefined when nothing matches; then no active descendant is announced and Enter chooses
  // nothing.
  const activeOption = listed[active]
  const optionId = (index: number) => `${listId}-opt-${index}`

  const search = (text: string) => {
    setQuery(text)
    // The old index would point to some other option in the new list, or past its end.
    setActive(0)
  }
  const handleKey = (event: KeyboardEvent) => {
    // While a text is being composed, its keys belong to the input method.
    if (event.nativeEvent.isComposing) return
    const target = targetOf(event.key, active, listed.length)
    // Keys that are not handled keep their usual effect, so typing and moving the caret left or
    // right still work in the field.
    if (target === null && event.key !== 'Enter') return
    // Enter is held back even without a match, so that it doesn't submit a surrounding form. Home
    // and End move in the list instead of in the text.
    event.preventDefault()
    if (target !== null) setActive(target)
    else if (activeOption) onChoose(activeOption)
  }

  return (
    <>
      <div className="border-b border-hairline p-1.5">
        <Input
          ref={field}
          role="combobox"
          aria-expanded
          aria-haspopup="listbox"
          aria-controls={listId}
          aria-autocomplete="list"
          aria-label={ariaLabel}
          aria-activedescendant={activeOption && optionId(active)}
          placeholder={searchPlaceholder}
          className="h-8 text-sm"
          value={query}
          onChange={event => search(event.target.value)}
          onKeyDown={handleKey}
        />
      </div>
      <ul id={listId} role="listbox" aria-label={ariaLabel} className="max-h-64 min-h-0 overflow-y-auto p-1 text-sm">
        {listed.length === 0 && (
          <li role="presentation" className="px-2 py-1.5 text-ink-3">
            {emptyLabel}
          </li>
        )}
        {listed.map((option, index) => (
          <li
            key={option.value}
            ref={index === active ? keepInView : undefined}
            id={optionId(index)}
            role="option"
            aria-selected={option.value === value}
            className={cn(
              'flex cursor-default items-center gap-2 rounded-sm px-2 py-1.5 select-none',
              index === active && 'bg-surface-1',
              option.value === value ? 'text-ink-1' : 'text-ink-2',
            )}
            onPointerMove={() => setActive(index)}
            onClick={() => onChoose(option)}
          >
            <ChosenGlyph size={16} className={cn('shrink-0', option.value !== value && 'invisible')} />
            <span className="truncate">{option.label}</span>
          </li>
        ))}
      </ul>
    </>
  )
}

function matching(options: readonly ComboboxOption[], query: string): readonly ComboboxOption[] {
  // Spaces around the query and its case don't count: " BER " finds "Berlin". The value is
  // searched as well as the label. The cap comes after the filter, so an option in place 500 can
  // still be found.
  const wanted = query.trim().toLowerCase()
  const has = (text: string) => text.toLowerCase().includes(wanted)
  return options.filter(({ value, label }) => wanted === '' || has(label) || has(value)).slice(0, VISIBLE_CAP)
}

/** The place in the list that a key leads to; none for other keys. */
function targetOf(key: string, active: number, count: number): number | null {
  // An empty list gives 0 instead of -1, so `active` never becomes negative. The ends don't wrap:
  // with three options, ArrowDown at 2 stays at 2.
  const last = Math.max(0, count - 1)
  if (key === 'ArrowDown') return Math.min(active + 1, last)
  if (key === 'ArrowUp') return Math.max(active - 1, 0)
  if (key === 'Home') return 0
  return key === 'End' ? last : null
}

/**
 * React calls this when an option becomes the active one, and with null when it stops being so. As
 * the function is the same in each render, other renders don't scroll the list. "nearest" leaves
 * an option that is already in view where it is.
 */
function keepInView(item: HTMLElement | null) {
  void item?.scrollIntoView({ block: 'nearest' })
}
