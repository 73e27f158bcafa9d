import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { RecipientOptionContent } from '@zenqo/ui/people/recipient-option-content.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import {
  type ChangeEvent,
  type ClipboardEvent,
  type FocusEvent,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useId,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import { walkChips } from '../pieces/walk-options.ts'
import { isLetter } from '../shell-signals/typing-target.ts'
import type { RecipientChip } from './compose-initial.ts'
import { isEmailShaped, readRecipients, toChip } from './recipients/addresses.ts'
import { nameAt, SURNAME_ALONE, withoutOthersNames } from './recipients/typed-names.ts'
import { isCalled, plainName, type RecipientSuggestion, useRecipientSuggestions } from './use-recipient-suggestions.ts'

const RemoveGlyph = SEMANTIC_ICONS['action.close']

/** How long the user is taken to look at the field after entering a name. */
const MAX_AWAITED_MS = 2000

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

const asText = (pieces: readonly string[]) => pieces.map(piece => `${piece}; `).join('')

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
  /** The name that was entered before its lookup had ended. The user may be in the next field by then. */
  const awaited = useRef({ name: '', isInList: false, since: 0 })
  /** What was typed when the user left the field, if it can be a whole name. */
  const leftName = useRef('')
  const [isOpen, setOpen] = useState(false)
  const [caret, setCaret] = useState(Infinity)
  const { before, name, after } = nameAt(query, caret)
  /** The last one is ended. An address that is typed next would become a part of it. */
  const others = before + after.replace(/(?<=[^\s;])\s*$/, '; ')
  const { suggestions, isCurrent } = useRecipientSuggestions(name, value, isOpen)
  const [highlight, setHighlight] = useState({ index: 0, count: 0, byKey: false })
  if (highlight.count !== suggestions.length) setHighlight({ index: 0, count: suggestions.length, byKey: false })
  const highlightAt = (index: number, byKey: boolean) =>
    setHighlight({ ...highlight, index: Math.max(0, Math.min(index, suggestions.length - 1)), byKey })
  const isNamed = (people: readonly { name?: string | null | undefined }[]) =>
    people.some(person => name !== '' && plainName(person.name ?? '') === plainName(name))
  /** Whether another person can be meant. A single word can be the start of a longer name. */
  const isOther = suggestions.length > 0 && (!name.includes(' ') || isNamed(suggestions))
  /** Whether a recipient was typed again. */
  const isChosen = isCurrent && !highlight.byKey && isNamed(value) && !isOther
  /** A person who matches by chance is highlighted, and picked by a key, only after an arrow key. */
  const canTake = ({ isByChance }: RecipientSuggestion) => highlight.byKey || !isByChance
  const option = isOpen ? suggestions[highlight.index] : undefined
  const highlighted = option && canTake(option) ? option : undefined
  const fitting = suggestions.filter(person => !person.isByChance)
  const namesakes = suggestions.filter(person => isNamed([person]))
  /** The only person who has this whole name. Others can still come from the lookup. */
  const named = isCurrent && new Set(namesakes.map(({ email }) => email)).size === 1 ? namesakes[0] : undefined
  /** In "thomas, ada", with Thomas Berg suggested. */
  const isFirstName = `${plainName(highlighted?.name ?? '')} `.startsWith(`${plainName(name)} `)
  const look = LAYOUTS[layout]

  /** The caret goes behind the text. */
  function replaceText(text: string) {
    setQuery(text)
    setCaret(Infinity)
  }

  function add(chips: readonly RecipientChip[], rest: string) {
    if (chips.length > 0) onChange([...value, ...chips])
    replaceText(rest.replace(/^[\s,;]+/, ''))
    setOpen(false)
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
    add([toChip({ email, name: hasNamesake ? null : fullName })], others)
    onPickContact?.({ id: contactId, email, name: fullName })
  }

  function flushFreeText(): boolean {
    const { chips, rest, hasAddress } = readRecipients(withoutOthersNames(query), value)
    // Separators alone name nobody.
    if (hasAddress || (query !== '' && rest.length === 0)) add(chips, asText(rest))
    return hasAddress
  }

  /** Read apart from what is typed. The input would join the lines of a table, and a typed name with a pasted one. */
  function paste(event: ClipboardEvent<HTMLInputElement>) {
    const text = event.clipboardData.getData('text/plain').trim()
    const { currentTarget: field } = event
    const isBesideName = isEmailShaped(text) && /^[^<]+$/.test(query)
    if (!isBesideName && !/[\r\n\t,;]|\s.*@|@.*\s/.test(text)) return
    event.preventDefault()
    if (isBesideName && field.selectionStart === query.length) {
      const typed = readRecipients(withoutOthersNames(`${query} ${text}`), value)
      return add(typed.chips, asText(typed.rest))
    }
    const { chips, rest } = readRecipients(text, value)
    const unread = chips.length > 0 ? asText(rest) : rest.join('; ')
    add(chips, query.slice(0, field.selectionStart!) + unread + query.slice(field.selectionEnd!))
    setOpen(chips.length === 0)
    // What could not be read stays behind the last of them.
    setTimeout(() => field.scrollIntoView({ block: 'nearest' }))
  }

  /** The typed addresses, or else the suggested person. */
  function take(person: RecipientSuggestion | undefined, isInList = false): boolean {
    if (flushFreeText()) return true
    if (isChosen) add([], others)
    // The key can come before the lookup has ended, as Enter can.
    if (isOpen && !person && !isCurrent) awaited.current = { name, isInList, since: performance.now() }
    if (person && !isChosen) pick(person)
    return isChosen || person !== undefined
  }

  /** Who types a list doesn't look who is highlighted, so that "paul," takes neither Paula nor one of several Pauls. */
  function takeInList(): boolean {
    if (take(highlight.byKey ? highlighted : highlighted && named, true)) return true
    if (highlighted) endName()
    return highlighted !== undefined
  }

  /** An address that was typed out wins over a suggestion that merely contains it. */
  function enter() {
    const address = name.toLowerCase()
    const isTypedOut = isEmailShaped(address) && !highlight.byKey
    const suggestion = isTypedOut ? suggestions.find(({ email }) => email === address) : highlighted
    if (isChosen) return add([], others)
    if (suggestion) return pick(suggestion)
    if (flushFreeText()) return
    endName()
    // The user has come back to a name that is no chip yet.
    setOpen(true)
    if (!isCurrent) awaited.current = { name, isInList: false, since: performance.now() }
  }

  /** Nobody has the whole name. What is typed next stands alone, and an address least of all becomes a part of it. */
  function endName(ended = name) {
    if (isOpen && name !== '') replaceText(`${before}${ended};${after && ` ${after}`}`)
  }
  const pickAwaited = useEffectEvent(() => {
    const { isInList, name: awaitedName, since } = awaited.current
    awaited.current = { name: '', isInList, since }
    const [first, ...others] = suggestions.filter(canTake)
    // After an outage, nobody looks any more who is taken of several.
    const isUnseen = others.length > 0 && performance.now() - since > MAX_AWAITED_MS
    const person = isInList || isUnseen ? named : first
    if (person && awaitedName === name) pick(person)
  })
  useEffect(() => {
    if (isCurrent) pickAwaited()
  }, [isCurrent])

  function leave({ currentTarget }: FocusEvent) {
    const isInOtherWindow = currentTarget === document.activeElement
    const isFirstName = fitting.some(person => ` ${plainName(person.name ?? '')} `.includes(` ${plainName(name)} `))
    const isWhole = isFirstName || /[^\s;]\s+[^\s;.@]+$/.test(query)
    leftName.current = isWhole && !isInOtherWindow ? query : ''
    if (!flushFreeText()) setOpen(false)
  }

  /** What was left can be gone on with. But a whole name looks like a recipient, and the next address stands apart. */
  function change({ currentTarget: { value: text, selectionStart } }: ChangeEvent<HTMLInputElement>) {
    const added = text.startsWith(leftName.current) ? text.slice(leftName.current.length) : ''
    const isNextAddress = /[^\s;]$/.test(leftName.current) && /^[\p{L}\d][^\s,;@]*@$/u.test(added)
    setQuery(isNextAddress ? `${leftName.current} ${added}` : text)
    setCaret(isNextAddress ? Infinity : selectionStart!)
    setHighlight({ ...highlight, byKey: false })
    setOpen(true)
  }

  /** Returns whether the key was used up. */
  function handleKey({ key, shiftKey, repeat, currentTarget }: KeyboardEvent<HTMLInputElement>): boolean {
    /** The caret stands behind "anna;". */
    const isEnded = query.slice(before.length + name.length, currentTarget.selectionStart!).includes(';')
    switch (key) {
      case 'ArrowDown':
      case 'ArrowUp':
        if (isOpen) highlightAt(highlighted ? highlight.index + (key === 'ArrowDown' ? 1 : -1) : 0, true)
        else setOpen(true)
        return query !== ''
      case 'Enter':
        enter()
        return true
      case 'Tab':
        // The user has seen that the name is nobody yet, and goes on.
        if (shiftKey || (isEnded && !highlight.byKey)) return false
        if (take(highlighted)) return true
        // Leaving the field reads what is in there now.
        flushSync(endName)
        return false
      case ',':
        // "Gallagher, Beatrice" is one person, and not every Gallagher is meant.
        if (!highlight.byKey && !isFirstName && suggestions.some(person => isCalled(person.name, name))) return false
        if (takeInList()) return true
        if (!/[\s,]/.test(name) || SURNAME_ALONE.test(name)) return false
        // In "Lund, Peeters," nobody is called Peeters Lund.
        endName(name.replace(/,\s*/, '; '))
        return true
      case ';':
        return takeInList()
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
    <div className={cn('relative flex min-w-0 items-start gap-2 text-sm', look.field)}>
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
              className={cn('rounded-pill p-0.5 text-ink-3 outline-hidden hover:text-ink-1', look.remove)}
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
          aria-expanded={option !== undefined}
          aria-controls={option && `${id}-list`}
          aria-activedescendant={highlighted && `${id}-${highlighted.id}`}
          autoComplete="off"
          spellCheck={false}
          autoFocus={autoFocus}
          value={query}
          placeholder={value.length === 0 ? placeholder : undefined}
          onChange={change}
          onSelect={({ currentTarget }) => setCaret(currentTarget.selectionStart!)}
          onPaste={paste}
          onKeyDown={event => !event.nativeEvent.isComposing && handleKey(event) && event.preventDefault()}
          onBlur={leave}
          className="field-sizing-content h-7 max-w-full min-w-4 flex-auto bg-transparent text-ink-1 outline-hidden placeholder:text-ink-4"
        />
      </div>
      {trailing}
      {option && (
        <div
          id={`${id}-list`}
          role="listbox"
          aria-label={`${label} suggestions`}
          tabIndex={-1}
          // The input keeps the focus; losing it would turn the typed text into chips.
          onMouseDown={event => event.preventDefault()}
          className={cn(
            'absolute z-(--layer-raised) max-h-70 w-80 max-w-full overflow-y-auto rounded-md bg-surface-3 p-1 shadow-popover',
            look.list,
          )}
        >
          {suggestions.map((suggestion, index) => (
            <div
              key={suggestion.id}
              ref={suggestion === highlighted ? revealOption : undefined}
              id={`${id}-${suggestion.id}`}
              role="option"
              tabIndex={-1}
              aria-selected={suggestion === highlighted}
              onMouseMove={() => highlightAt(index, false)}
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
