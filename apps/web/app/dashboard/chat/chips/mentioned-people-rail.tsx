import { referenceIdentity, type PersonReference } from '@zenqo/contracts/chat/semantic-references.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { useId, useState } from 'react'
import { surfacedLine, surfacedName } from './surfaced-person.ts'

export const MENTIONED_RAIL_COLLAPSED_COUNT = 6

interface MentionedPeopleRailProps {
  people: readonly PersonReference[]
  onOpenPerson: (person: PersonReference) => void
}

export function MentionedPeopleRail({ people, onOpenPerson }: MentionedPeopleRailProps) {
  const headingId = useId()
  const [isExpanded, setExpanded] = useState(false)
  const shown = isExpanded ? people : people.slice(0, MENTIONED_RAIL_COLLAPSED_COUNT)
  return (
    <section aria-labelledby={headingId}>
      <h3 id={headingId} className="section-label mb-1.5">
        People surfaced
      </h3>
      <ul className={isExpanded ? '-mx-2 max-h-[60vh] overflow-y-auto' : '-mx-2'}>
        {shown.map(person => (
          <li key={referenceIdentity(person)}>
            <PersonRow person={person} onOpen={() => onOpenPerson(person)} />
          </li>
        ))}
      </ul>
      {people.length > MENTIONED_RAIL_COLLAPSED_COUNT && (
        <Button
          variant="tertiary"
          size="sm"
          aria-expanded={isExpanded}
          onClick={() => setExpanded(!isExpanded)}
          className="mt-1 -ml-2.5 font-medium"
        >
          {isExpanded ? 'Show less' : `See all ${people.length}`}
        </Button>
      )}
    </section>
  )
}

function PersonRow({ person, onOpen }: { person: PersonReference; onOpen: () => void }) {
  const name = surfacedName(person)
  const line = surfacedLine(person)
  return (
    <button
      type="button"
      onClick={onOpen}
      className={`flex w-full items-center gap-2.5 rounded-md px-2 py-1.5 text-left -outline-offset-2 transition-colors hover:bg-surface-2 ${focusRing}`}
    >
      <PersonAvatar name={name} src={person.photoUrl} size="sm" />
      <span className="min-w-0">
        <span className="type-row-dense block truncate text-ink-1">{name}</span>
        {line && <span className="type-caption block truncate text-ink-3">{line}</span>}
      </span>
    </button>
  )
}
