import {
  isPersonReference,
  type PersonReference,
  referenceIdentity,
  type SemanticReference,
} from '@zenqo/contracts/chat/semantic-references.ts'
import { matchPeopleInText } from '../../chat-session/reference-matching.ts'
import type { AgentChatTurn } from '../../chat-session/turns.ts'

/** A turn, or a saved message, which may still have the older `peopleAnswer`. */
interface NamingTurn extends Pick<AgentChatTurn, 'role' | 'text' | 'streaming' | 'semanticReferences'> {
  peopleAnswer?: { people: SemanticReference[] }
}

const NONE: readonly SemanticReference[] = []

/** Matching is the costly part, and a turn never changes. */
const cache = new WeakMap<NamingTurn, { inherited: readonly SemanticReference[]; people: PersonReference[] }>()

/** The people that the answers name, those of the newest answer first, each once. */
export function selectMentionedPeople(turns: readonly NamingTurn[]): PersonReference[] {
  const perAnswer: PersonReference[][] = []
  let inherited = NONE
  for (const turn of turns) {
    if (turn.role !== 'assistant') continue
    if (!turn.streaming) {
      const cached = cache.get(turn)
      const people = cached?.inherited === inherited ? cached.people : namedPeople(turn, inherited)
      cache.set(turn, { inherited, people })
      perAnswer.push(people)
    }
    inherited = turn.semanticReferences?.references ?? inherited
  }
  return uniqueBy(perAnswer.toReversed().flat(), referenceIdentity)
}

/** A name that fits two people goes to the one who is new in this answer, not to one carried over from the last. */
function namedPeople(turn: NamingTurn, inherited: readonly SemanticReference[]): PersonReference[] {
  const people = (turn.semanticReferences?.references ?? turn.peopleAnswer?.people ?? NONE).filter(isPersonReference)
  if (people.length === 0) return []
  const inheritedKeys = new Set(inherited.map(referenceIdentity))
  const newPeople = people.filter(person => !inheritedKeys.has(referenceIdentity(person)))
  const first = matchPeopleInText(turn.text, people)
  const own = matchPeopleInText(turn.text, newPeople).filter(
    match => !first.some(other => match.start < other.end && other.start < match.end),
  )
  return [...first, ...own].toSorted((a, b) => a.start - b.start).map(match => match.person)
}

export function uniqueBy<Item>(items: readonly Item[], keyOf: (item: Item) => string): Item[] {
  const taken = new Set<string>()
  return items.filter(item => !taken.has(keyOf(item)) && taken.add(keyOf(item)))
}
