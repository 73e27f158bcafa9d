import { Input } from '@zenqo/ui/forms/input.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useRef, useState } from 'react'
import { useRecipientSuggestions } from '../../../compose/recipients/use-recipient-suggestions.ts'
import { validAddress } from '../plan-tab-edit.ts'
import { POPOVER_ROW, StepFrame, type StepProps, TwoLines } from './step-frame.tsx'
import { useFrequentRecipients, usePortraits, type VipPerson } from './vip-people.ts'

const MAX_MATCHES = 3
const CheckGlyph = SEMANTIC_ICONS['status.selection']
const COPY = {
  frame: { title: 'VIP', lead: 'The people you write to most', confirmLabel: 'Add VIP' },
  field: 'Add someone',
  placeholder: 'Add someone by name or email',
}

export function VipStep({ onBack, onConfirm }: StepProps) {
  const field = useRef<HTMLInputElement>(null)
  const suggestions = useFrequentRecipients()
  // Once the user has edited the list, later suggestions leave it alone.
  const [edited, setEdited] = useState<readonly VipPerson[] | null>(null)
  const people = edited ?? suggestions
  const listed = people.map(({ email }) => email)
  const portraits = usePortraits(listed)

  const [text, setText] = useState('')
  const typed = text.trim().toLowerCase()
  const isAddress = validAddress(typed)
  const found = useRecipientSuggestions(isAddress ? '' : typed, people, true)
  const matches = found
    .filter(({ email }, index, all) => all.findIndex(other => other.email === email) === index)
    .slice(0, MAX_MATCHES)
    .map((person): VipPerson => ({ ...person, on: false }))
  const chosen = [
    ...new Set([...people.filter(({ on }) => on).map(({ email }) => email), ...(isAddress ? [typed] : [])]),
  ]

  const tick = (email: string, on: boolean) =>
    setEdited(people.map(other => (other.email === email ? { ...other, on } : other)))

  function include(person: VipPerson) {
    if (listed.includes(person.email)) tick(person.email, true)
    else setEdited([...people, { ...person, on: true }])
    setText('')
    field.current?.focus()
  }

  function handleEnter() {
    if (isAddress) include({ email: typed, name: null, photoUrl: null, on: true })
    else if (matches[0]) include(matches[0])
    else if (typed === '' && chosen.length > 0) onConfirm(chosen)
  }

  return (
    <StepFrame {...COPY.frame} isValid={chosen.length > 0} onBack={onBack} onConfirm={() => onConfirm(chosen)}>
      <PersonRows
        label={COPY.frame.lead}
        people={people.map(person => ({ ...person, photoUrl: person.photoUrl ?? portraits.get(person.email) ?? null }))}
        onToggle={({ email, on }) => tick(email, !on)}
      />
      <div className="px-2.5">
        <Input
          ref={field}
          autoFocus
          spellCheck={false}
          aria-label={COPY.field}
          placeholder={COPY.placeholder}
          value={text}
          onChange={event => setText(event.target.value)}
          onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && handleEnter()}
        />
      </div>
      <PersonRows label={COPY.field} people={matches} onToggle={include} />
    </StepFrame>
  )
}

interface PersonRowsProps {
  label: string
  people: readonly VipPerson[]
  onToggle: (person: VipPerson) => void
}

const PersonRows = ({ label, people, onToggle }: PersonRowsProps) =>
  people.length > 0 && (
    <div role="menu" aria-label={label}>
      {people.map(person => (
        <button
          key={person.email}
          type="button"
          role="menuitemcheckbox"
          aria-checked={person.on}
          className={POPOVER_ROW}
          // The cursor stays in the search for the next name, whose first space would tick this person again.
          onMouseDown={event => event.preventDefault()}
          onClick={() => onToggle(person)}
        >
          <PersonAvatar name={person.name ?? person.email} seed={person.email} src={person.photoUrl} pixels={28} />
          <TwoLines title={person.name ?? person.email} line={person.email} />
          <span
            className={cn(
              'flex size-4 shrink-0 items-center justify-center rounded-sm border text-brand-on',
              person.on ? 'border-brand bg-brand' : 'border-hairline-strong',
            )}
          >
            {person.on && <CheckGlyph size={12} />}
          </span>
        </button>
      ))}
    </div>
  )
