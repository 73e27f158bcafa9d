import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { RecipientOptionContent } from '@zenqo/ui/people/recipient-option-content.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import {
  type ClipboardEvent,
  type FocusEvent,
  type KeyboardEvent,
  type ReactNode,
  useId,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import { walkChips } from '../../pieces/walk-options.ts'
import { isLetter } from '../../shell-signals/typing-target.ts'
import type { RecipientChip } from '../core/compose-initial.ts'
import { isEmailShaped, readRecipients, toChip } from './addresses.ts'
import { type RecipientSuggestion, useRecipientSuggestions } from './use-recipient-suggestions.ts'

const RemoveGlyph = SEMANTIC_ICONS['action.close']

const LAYOUTS = {
  compact: { field: 'px-3 py-1', list: 'top-full left-3 mt-1', remove: '' },
  row: {
    field: 'border-b border-hairline px-4 py-1.5',
    list: 'top-full left-16 -mt-1',
    remove: 'opacity-0 group-hover:opacity-100 focus:opacity-100',
  },
  inline: { field: 'flex-1', list: 'bottom-full left-0 mb-1', remove: '' },
}

export interface RecipientMultiSelectProps {
  label: string
  value: readonly RecipientChip[]
  onChange: (chips: RecipientChip[]) => void
  /** What is typed and is no chip yet. The caller keeps it, since nothing may be sent without it. */
  text: string
  onTextChange: (text: string) => void
  placeholder?: string | undefined
  autoFocus?: boolean | undefined
  layout?: keyof typeof LAYOUTS
  trailing?: ReactNode
  /** Not called for addresses that were typed out. */
  onPickContact?: ((contact: Pick<RecipientSuggestion, 'id' | 'email' | 'name'>) => void) | undefined
}

const revealOption = (option: HTMLElement | null) => void option?.scrollIntoView({ block: 'nearest' })

/** Each name is ended, so that what is typed next is no part of it. */
const asText = (names: readonly string[]) => names.flatMap(name => (name.trim() ? `${name.trim()}; ` : [])).join('')

/** The name in which the caret stands, or the one that has just been ended. */
function nameAt(text: string, caret: number) {
  const names = text.split(';')
  const at = text.slice(0, caret).split(';').length - 1
  const isEnded = at > 0 && names[at]!.trim() === ''
  const index = isEnded ? at - 1 : at
  return { name: names[index]!.trim(), others: names.toSpliced(index, 1), isEnded }
}

/** An address field: chips, and an input that suggests contacts. */
export function RecipientMultiSelect({
  label,
  value,
  onChange,
  text: query,
  onTextChange: setQuery,
  placeholder = 'Add recipient',
  autoFocus = false,
  layout = 'compact',
  trailing,
  onPickContact,
}: RecipientMultiSelectProps) {
  const id = useId()
  const input = useRef<HTMLInputElement>(null)
  const [isOpen, setOpen] = useState(false)
  const [caret, setCaret] = useState(Infinity)
  /** The id of the person whom an arrow key or the mouse has highlighted. */
  const [marked, setMarked] = useState<string | null>(null)
  const { name, others, isEnded } = nameAt(query, caret)
  const suggestions = useRecipientSuggestions(name, value, isOpen)
  const isAddress = isEmailShaped(name)
  const first = suggestions[0]
  /** Whether the first suggestion is highlighted without a key or the mouse, so that Enter adds it. */
  const isFirstMeant = !isEnded && !first?.isByChance && (!isAddress || first?.email === name.toLowerCase())
  const highlightedId = marked ?? (isFirstMeant ? first?.id : null)
  const highlighted = isOpen ? suggestions.find(person => person.id === highlightedId) : undefined
  const isListed = isOpen && first !== undefined
  const classes = LAYOUTS[layout]

  function edit(text: string, newCaret = Infinity) {
    setMarked(null)
    if (text === query) return
    setQuery(text)
    setCaret(newCaret)
  }

  function add(chips: readonly RecipientChip[], text: string) {
    if (chips.length > 0) onChange([...value, ...chips])
    edit(text)
  }

  function remove(chip: RecipientChip) {
    onChange(value.filter(other => other !== chip))
    // Another name often follows. Typed into the mail's text, it would be sent with it.
    input.current?.focus({ preventScroll: true })
  }

  /** A marked recipient is deleted as a letter is, and what is typed next goes into the field. */
  function handleChipKey(event: KeyboardEvent, chip: RecipientChip) {
    if (event.key === 'Backspace' || event.key === 'Delete') {
      event.preventDefault()
      remove(chip)
    } else if (isLetter(event.nativeEvent)) input.current?.focus()
  }

  function pick({ id: contactId, email, name: fullName }: RecipientSuggestion) {
    // Of two people with one name, the address tells which one gets the mail.
    const hasNamesake = suggestions.some(other => other.name === fullName && other.email !== email)
    add([toChip({ email, name: hasNamesake ? null : fullName })], asText(others))
    setOpen(false)
    onPickContact?.({ id: contactId, email, name: fullName })
  }

  /** Makes recipients of the addresses, and ends the names. Returns whether there was an address. */
  function commit(text = query): boolean {
    if (isAddress && highlighted) {
      pick(highlighted)
      return true
    }
    const { chips, rest, hasAddress } = readRecipients(text, value)
    add(chips, asText(rest))
    setOpen(!hasAddress)
    return hasAddress
  }

  /** Reads pasted addresses and lines. The input by itself would join the lines of a table. */
  function paste(event: ClipboardEvent<HTMLInputElement>) {
    const text = event.clipboardData.getData('text/plain').trim()
    const { chips, rest, hasAddress } = readRecipients(text, value)
    if (!hasAddress && !/[\r\n]/.test(text)) return
    event.preventDefault()
    const { currentTarget: field } = event
    const { selectionStart, selectionEnd } = field
    flushSync(() => add(chips, query.slice(0, selectionStart!) + asText(rest) + query.slice(selectionEnd!)))
    // The words that are left stand behind the last recipient.
    field.scrollIntoView({ block: 'nearest' })
  }

  function leave({ currentTarget }: FocusEvent) {
    // In another window, the user has not left the field.
    if (currentTarget === document.activeElement) return
    commit()
    setOpen(false)
  }

  /** Returns whether the key was used up. */
  function handleKey({ key, shiftKey, repeat, currentTarget }: KeyboardEvent<HTMLInputElement>): boolean {
    switch (key) {
      case 'ArrowDown':
      case 'ArrowUp': {
        const index = highlighted ? suggestions.indexOf(highlighted) + (key === 'ArrowDown' ? 1 : -1) : 0
        if (isOpen) setMarked(current => suggestions[index]?.id ?? current)
        else setOpen(true)
        return query !== ''
      }
      case 'Enter':
      case 'Tab': {
        if (key === 'Tab' && shiftKey) return false
        if (highlighted) {
          pick(highlighted)
          return true
        }
        const hadAddress = commit()
        return hadAddress || key === 'Enter'
      }
      case ',':
      case ';': {
        const before = query.slice(0, currentTarget.selectionStart!)
        if (!readRecipients(before, value).hasAddress) return false
        return commit(`${before};${query.slice(currentTarget.selectionEnd!)}`)
      }
      case 'Backspace':
        // A key that is held to delete the text is released a moment too late.
        if (query === '' && !repeat && value.length > 0) onChange(value.slice(0, -1))
        return false
      case 'Escape':
        setOpen(false)
        return isOpen
      default:
        return false
    }
  }

  return (
    <div className={cn('relative flex min-w-0 items-start gap-2 text-sm', classes.field)}>
      <label htmlFor={id} className={cn('shrink-0 leading-7 text-ink-3', layout === 'row' && 'w-12')}>
        {label}
      </label>
      <div
        className="flex max-h-32 min-w-0 flex-1 flex-wrap items-center gap-x-1 overflow-y-auto"
        onKeyDown={query === '' ? walkChips : undefined}
      >
        {value.map(chip => (
          <span
            key={chip.email}
            title={chip.email}
            onClick={({ currentTarget }) => currentTarget.querySelector('button')!.focus()}
            className="group my-0.5 flex h-6 items-center rounded-pill bg-tab-pill pr-1 pl-2.5 text-ink-1 focus-within:inset-ring-2 focus-within:inset-ring-focus-ring"
          >
            <span className="max-w-50 truncate">{chip.name || chip.email}</span>
            <button
              type="button"
              // Tab leads past the chips to the input, and the arrow keys lead to them.
              tabIndex={-1}
              aria-label={`Remove ${chip.email}`}
              // The input keeps the focus; losing it would turn the typed text into chips.
              onMouseDown={event => event.preventDefault()}
              onClick={event => {
                // The click would mark the recipient.
                event.stopPropagation()
                remove(chip)
              }}
              onKeyDown={event => handleChipKey(event, chip)}
              data-chip
              className={cn('rounded-pill p-0.5 text-ink-3 outline-hidden hover:text-ink-1', classes.remove)}
            >
              <RemoveGlyph size={12} />
            </button>
          </span>
        ))}
        <input
          ref={input}
          id={id}
          role="combobox"
          aria-label={label}
          aria-autocomplete="list"
          aria-expanded={isListed}
          aria-controls={isListed ? `${id}-list` : undefined}
          aria-activedescendant={highlighted && `${id}-${highlighted.id}`}
          autoComplete="off"
          spellCheck={false}
          autoFocus={autoFocus}
          value={query}
          placeholder={value.length === 0 ? placeholder : undefined}
          onChange={({ currentTarget: { value: text, selectionStart } }) => {
            edit(text, selectionStart!)
            setOpen(true)
          }}
          onSelect={({ currentTarget }) => setCaret(currentTarget.selectionStart!)}
          onPaste={paste}
          onKeyDown={event => {
            if (event.nativeEvent.isComposing) return
            const isUsedUp = handleKey(event)
            if (isUsedUp) event.preventDefault()
          }}
          onBlur={leave}
          className="field-sizing-content h-7 max-w-full min-w-4 flex-auto bg-transparent text-ink-1 outline-hidden placeholder:text-ink-4"
        />
      </div>
      {trailing}
      {isListed && (
        <div
          id={`${id}-list`}
          role="listbox"
          aria-label={`${label} suggestions`}
          tabIndex={-1}
          // The input keeps the focus; losing it would turn the typed text into chips.
          onMouseDown={event => event.preventDefault()}
          className={cn(
            'absolute z-(--layer-raised) max-h-70 w-80 max-w-full overflow-y-auto rounded-md bg-surface-3 p-1 shadow-popover',
            classes.list,
          )}
        >
          {suggestions.map(suggestion => (
            <div
              key={suggestion.id}
              ref={suggestion === highlighted ? revealOption : undefined}
              id={`${id}-${suggestion.id}`}
              role="option"
              tabIndex={-1}
              aria-selected={suggestion === highlighted}
              // An address that was typed in full wins over it.
              onMouseMove={isAddress ? undefined : () => setMarked(suggestion.id)}
              onClick={() => pick(suggestion)}
              className={cn(
                'cursor-default rounded-sm px-2 py-1.5 aria-selected:bg-tab-pill',
                !highlighted && 'hover:bg-tab-pill',
              )}
            >
              <RecipientOptionContent name={suggestion.name} email={suggestion.email} photoUrl={suggestion.photoUrl} />
            </div>
          ))}
        </div>
      )}
    </div>
  )
}
