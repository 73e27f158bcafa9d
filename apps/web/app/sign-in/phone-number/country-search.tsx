/*
 * Renders a combobox in which the text field keeps the focus while a highlight moves through the
 * list below it. The query goes through pickerRows, whose result is flattened into one array; an
 * index into that array drives the highlight, the option ids and the keys. Until the user types,
 * presses a movement key or moves the mouse over a row, the highlight rests on the chosen country.
 * Enter or a click hands the code to onChoose, and closing the list is left to the parent.
 */
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { type KeyboardEvent, type Ref, useId, useState } from 'react'
import { hasFlags } from './flags.ts'
import type { CountryCode } from './phone-number.ts'
import { displayLocale, pickerCountries, pickerRows } from './picker-countries.ts'

const COPY = { list: 'Country', search: 'Search country or code', none: 'No match' }

const ChosenGlyph = SEMANTIC_ICONS['status.selection']

interface CountrySearchProps {
  field: Ref<HTMLInputElement>
  value: CountryCode
  detected: CountryCode
  onChoose: (code: CountryCode) => void
}

/** A search field that keeps the focus, and the countries in which its keys move. */
export function CountrySearch({ field, value, detected, onChoose }: CountrySearchProps) {
  // The initializer runs once per mount, so typing doesn't name and sort the countries again.
  const [countries] = useState(() => pickerCountries(displayLocale(navigator.language)))
  const [query, setQuery] = useState('')
  // Null until the user moves, which lets `active` follow `value`. It is a position in `listed`
  // and not a country, so it loses its meaning when the query changes the list.
  const [moved, setMoved] = useState<number | null>(null)
  const listId = useId()

  const { pinned, rows } = pickerRows(countries, detected, query)
  // The pinned country takes index 0 and shifts the others by one, so keys and option ids must
  // count in `listed`, not in `rows`.
  const listed = pinned ? [pinned, ...rows] : rows
  const active =
    moved ??
    Math.max(
      0,
      listed.findIndex(({ code }) => code === value),
    )
  const optionId = (index: number) => `${listId}-${index}`

  const handleKey = (event: KeyboardEvent) => {
    // While a text is being composed, its keys belong to the input method.
    if (event.nativeEvent.isComposing) return
    const last = listed.length - 1
    const targets: Record<string, number> = {
      ArrowDown: Math.min(active + 1, last),
      ArrowUp: Math.max(active - 1, 0),
      Home: 0,
      End: last,
    }
    const target = targets[event.key]
    // Other keys leave before preventDefault, or nothing could be typed. Enter is held back even
    // when nothing matches, so it can't submit a form around the field.
    if (target === undefined && event.key !== 'Enter') return
    event.preventDefault()
    const chosen = listed[active]
    // In an empty list `last` is -1, and so is the target of ArrowDown and End. Raising it to 0
    // keeps `active` from turning negative.
    if (target !== undefined) setMoved(Math.max(0, target))
    else if (chosen) onChoose(chosen.code)
  }

  return (
    <>
      <input
        ref={field}
        type="text"
        role="combobox"
        aria-expanded
        aria-controls={listId}
        aria-autocomplete="list"
        aria-activedescendant={listed.length > 0 ? optionId(active) : undefined}
        aria-label={COPY.search}
        placeholder={COPY.search}
        autoComplete="off"
        autoCorrect="off"
        spellCheck={false}
        value={query}
        onChange={event => {
          setQuery(event.target.value)
          // Back to the top, where pickerRows puts a country whose code was typed. Clearing the
          // query also leaves the highlight on the first row, not on the chosen country.
          setMoved(0)
        }}
        onKeyDown={handleKey}
        className="h-11 w-full shrink-0 border-b border-hairline bg-transparent px-3.5 type-body text-ink-1 outline-hidden placeholder:text-ink-4"
      />
      {listed.length === 0 ? (
        <p role="status" className="px-3.5 py-3 type-secondary text-ink-3">
          {COPY.none}
        </p>
      ) : (
        <ul id={listId} role="listbox" aria-label={COPY.list} className="min-h-0 grow overflow-y-auto p-1.5">
          {listed.map(({ code, name, dial, flag }, index) => (
            <li
              key={code}
              ref={index === active ? keepInView : undefined}
              id={optionId(index)}
              role="option"
              aria-selected={code === value}
              data-active={index === active || undefined}
              className={cn(
                'flex h-9 cursor-default items-center gap-2.5 rounded-md px-2 type-secondary text-ink-2 select-none data-active:bg-surface-2 data-active:text-ink-1',
                pinned?.code === code &&
                  'relative mb-2.5 after:absolute after:inset-x-0 after:-bottom-1.5 after:border-b after:border-hairline',
              )}
              onMouseDown={event => event.preventDefault()}
              onMouseMove={() => setMoved(index)}
              onClick={() => onChoose(code)}
            >
              {hasFlags() && <span aria-hidden="true">{flag}</span>}
              <span className="truncate">{name}</span>
              <span className="text-ink-4 tabular-nums">{dial}</span>
              {code === value && <ChosenGlyph size={14} aria-hidden="true" className="ml-auto shrink-0" />}
            </li>
          ))}
        </ul>
      )}
    </>
  )
}

/**
 * Given as a ref to the active row alone, so React calls it with the new row whenever the
 * highlight moves, and with null for the row that loses it. 'nearest' doesn't scroll when the row
 * is already in full view.
 */
function keepInView(row: HTMLElement | null) {
  row?.scrollIntoView({ block: 'nearest' })
}
