import type { MutualConnection } from '@zenqo/contracts/linkedin/atomic-read/people.ts'
import {
  actionTypeOf,
  distinctIgnoringCase,
  navigationTarget,
  onlyItem,
  semanticActionsOnNode,
} from '../flight/actions.ts'
import type { RowsById } from '../flight/rows.ts'
import { type FlightElement, propsOf, semanticTextOf, walkSemanticTree } from '../flight/walks.ts'
import { isNameCandidate, mayHoldSeveralPeople, readsAsMutualCopy } from './mutual-copy.ts'

export const SEMANTIC_MUTUAL_VIEW = 'search-result-social-proof-insight'

export interface MutualEvidence {
  name: string
  /** Where each link that carries the name leads; null for a link that identifies no single person. */
  targets: (string | null)[]
}

const mutualActionsOf = (element: FlightElement) =>
  semanticActionsOnNode(propsOf(element)).filter(action => actionTypeOf(action) === 'seeMutualConnections')

/** The emphasised names below a node or, without any, the texts of its mutual-connection links. */
export function semanticMutualNames(node: unknown, byId: RowsById): string[] {
  const { elements, complete } = walkSemanticTree(node, byId)
  if (!complete) return []
  const namesOf = (holders: FlightElement[]) =>
    distinctIgnoringCase(holders.map(holder => semanticTextOf(holder, byId)).filter(isNameCandidate))
  const strongNames = namesOf(elements.filter(element => element[1] === 'strong'))
  return strongNames.length > 0 ? strongNames : namesOf(elements.filter(element => mutualActionsOf(element).length > 0))
}

/** The linked names of one section. Text alone names nobody: a name without a link is left out. */
export function semanticMutualEvidence(section: unknown, byId: RowsById): MutualEvidence[] {
  const names = semanticMutualNames(section, byId)
  if (names.length === 0 || !readsAsMutualCopy(semanticTextOf(section, byId), names)) return []

  const evidence = new Map(names.map((name): [string, MutualEvidence] => [name.toLowerCase(), { name, targets: [] }]))
  for (const element of walkSemanticTree(section, byId).elements) {
    const actions = mutualActionsOf(element)
    const name = actions.length > 0 ? onlyItem(semanticMutualNames(element, byId)) : null
    if (name === null) continue
    const targets = actions.map(action => (mayHoldSeveralPeople(name) ? null : navigationTarget(action)))
    evidence.get(name.toLowerCase())?.targets.push(...targets)
  }
  return [...evidence.values()].filter(({ targets }) => targets.length > 0)
}

/** A name gets a public id only when all its links, in all sections, agree on one. */
export function mutualConnectionsOf(sections: readonly unknown[], byId: RowsById): MutualConnection[] {
  const merged = new Map<string, MutualEvidence>()
  for (const evidence of sections.flatMap(section => semanticMutualEvidence(section, byId))) {
    const known = merged.get(evidence.name.toLowerCase())
    if (known) known.targets.push(...evidence.targets)
    else merged.set(evidence.name.toLowerCase(), evidence)
  }
  return [...merged.values()].map(({ name, targets }) => ({ name, publicId: onlyItem(new Set(targets)) }))
}
