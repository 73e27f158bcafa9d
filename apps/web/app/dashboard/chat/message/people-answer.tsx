import { isPersonReference, referenceIdentity } from '@zenqo/contracts/chat/semantic-references.ts'
import { PersonChip } from '../chips/person-chip.tsx'
import type { ChatMessageView, PeopleAnswerView } from '../transcript/message-view.ts'
import type { ReferenceCallbacks } from './callbacks.ts'

export function peopleAnswerOf({ peopleAnswer, semanticReferences }: ChatMessageView): PeopleAnswerView | undefined {
  if (peopleAnswer || !semanticReferences) return peopleAnswer
  const { references, totalMatched } = semanticReferences
  const people = references.filter(isPersonReference)
  if (people.length === 0) return undefined
  // Among mixed references, the total may count something other than people.
  return people.length === references.length ? { people, totalMatched } : { people }
}

interface PeopleAnswerProps extends Pick<ReferenceCallbacks, 'onOpenPerson' | 'renderPersonChip'> {
  answer: PeopleAnswerView
}

/** The people of an answer that has no text to name them in. */
export function PeopleAnswer({ answer: { people, totalMatched = 0 }, ...callbacks }: PeopleAnswerProps) {
  const { onOpenPerson, renderPersonChip } = callbacks
  return (
    <section aria-label="People in this answer" className="max-w-[88%]">
      {people.length === 0 ? (
        <p className="text-ink-3">No grounded matches yet.</p>
      ) : (
        <ul className="flex flex-wrap gap-x-1.5 gap-y-1">
          {people.map(person => (
            <li key={referenceIdentity(person)} className="flex max-w-full">
              {renderPersonChip?.(person) ?? <PersonChip person={person} onOpen={onOpenPerson} />}
            </li>
          ))}
        </ul>
      )}
      {people.length > 0 && totalMatched > people.length && (
        <p className="mt-2 text-sm text-ink-3">{`Showing ${people.length} of ${totalMatched} matches`}</p>
      )}
    </section>
  )
}
