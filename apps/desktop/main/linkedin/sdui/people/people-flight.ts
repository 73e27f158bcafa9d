/*
 * Turns a page flight into one outcome of a people search: no flight, not recognised, empty, or
 * people. `parseSduiPeopleSemanticFlight` turns away incomplete flights and reports a thrown error
 * as `parse_error`. In between, `readPeople` parses the cards and, when none is readable, looks
 * for the reason in a fixed order. `mergeCards` folds repeated cards into one person and pairs
 * public ids with member ids. The paywall test and the reported total are exported for use on
 * their own.
 */
import type { DiscoveredPerson, RelationshipSubject } from '@zenqo/contracts/linkedin/atomic-read/people.ts'
import { distinctIgnoringCase, onlyItem, viewNameOf } from '../flight/actions.ts'
import type { PageFlight } from '../flight/page-flight.ts'
import type { FlightRows } from '../flight/rows.ts'
import { walkSemanticTree } from '../flight/walks.ts'
import { parseSemanticCard, type SemanticCardPerson, semanticCards } from './card.ts'
import { isCertifiedEmptyPeopleFlight } from './empty-results.ts'
import { countOf } from './mutual-copy.ts'

export type UnrecognizedDetail =
  | 'rows_incomplete'
  | 'parse_error'
  | 'flight_empty'
  | 'search_capped'
  | 'no_cards'
  | 'cards_unparsed'

export interface PeopleResults {
  people: DiscoveredPerson[]
  relationshipSubjects: RelationshipSubject[]
  /** By public id: how many more mutual connections the person's card counts. */
  othersCounts: ReadonlyMap<string, number>
  /** The page also showed the search paywall. */
  capped: boolean
}

export type PeopleFlightOutcome =
  | { status: 'not_present' }
  | { status: 'unrecognized'; detail: UnrecognizedDetail }
  | { status: 'empty' }
  | { status: 'results'; results: PeopleResults }

const SEARCH_PAYWALL_VIEW = 'search-paywall-people-drop-upsell'
/**
 * The quotes belong to the pattern, so the count must fill a whole quoted string: "About 1,200
 * results" gives 1200, while "Showing 1,200 results" does not match.
 */
const REPORTED_TOTAL = /"(?:About\s+)?(\d[\d,]*)\s+results?"/

const unrecognized = (detail: UnrecognizedDetail): PeopleFlightOutcome => ({ status: 'unrecognized', detail })

export function parseSduiPeopleSemanticFlight(flight: PageFlight): PeopleFlightOutcome {
  if (flight.status === 'absent') return { status: 'not_present' }
  if (flight.status === 'incomplete' || !flight.complete) return unrecognized('rows_incomplete')
  try {
    return readPeople(flight)
  } catch {
    return unrecognized('parse_error')
  }
}

export function parseSduiReportedTotal(flight: PageFlight): number | null {
  return flight.status === 'present' ? countOf(REPORTED_TOTAL.exec(flight.text)?.[1]) : null
}

export function hasSearchPaywall({ rows }: FlightRows): boolean {
  return rows.some(({ value }) =>
    walkSemanticTree(value).records.some(node => viewNameOf(node) === SEARCH_PAYWALL_VIEW),
  )
}

function readPeople(flight: FlightRows): PeopleFlightOutcome {
  const cards = semanticCards(flight)
  // Unreadable cards vanish from `readings` but stay in `cards`; the difference later separates
  // `cards_unparsed` from `no_cards`.
  const readings = cards.flatMap(card => parseSemanticCard(card, flight.byId) ?? [])
  const capped = hasSearchPaywall(flight)
  // The order of these checks matters. One readable card is enough for results, even beside a
  // paywall. Without any, the paywall must come before the empty check, or a capped search could
  // pass for one that found nobody.
  if (readings.length > 0) return { status: 'results', results: { ...mergeCards(readings), capped } }
  if (flight.rows.length === 0) return unrecognized('flight_empty')
  if (capped) return unrecognized('search_capped')
  if (cards.length > 0) return unrecognized('cards_unparsed')
  return isCertifiedEmptyPeopleFlight(flight) ? { status: 'empty' } : unrecognized('no_cards')
}

/** A person's first card describes them. A member id is kept only where it and the public id name each other alone. */
function mergeCards(readings: readonly SemanticCardPerson[]): Omit<PeopleResults, 'capped'> {
  const people = new Map<string, { person: DiscoveredPerson; memberIds: string[] }>()
  const othersCounts = new Map<string, number>()
  for (const { person, memberProfileId, othersCount } of readings) {
    const entry = people.get(person.publicId) ?? { person, memberIds: [] }
    // Setting a known key again keeps both its entry and its place in the map, so people stay in
    // the order of their first cards.
    people.set(person.publicId, entry)
    if (memberProfileId !== null) entry.memberIds.push(memberProfileId)
    // Unlike the description, the count comes from the person's last card that has one.
    if (othersCount !== null) othersCounts.set(person.publicId, othersCount)
  }

  const subjects = [...people].flatMap(([candidatePublicId, { memberIds }]) => {
    const relationshipSubjectId = onlyItem(distinctIgnoringCase(memberIds))
    return relationshipSubjectId === null ? [] : [{ candidatePublicId, relationshipSubjectId }]
  })
  // Lower case serves the comparison only; the returned ids keep their spelling. When two people
  // claim 'ACoAAc' and 'ACoAAC', the first and last index differ for both, so both pairs are
  // dropped and not just the later one.
  const ids = subjects.map(subject => subject.relationshipSubjectId.toLowerCase())
  return {
    people: [...people.values()].map(({ person }) => person),
    relationshipSubjects: subjects.filter((_, index) => ids.indexOf(ids[index]!) === ids.lastIndexOf(ids[index]!)),
    othersCounts,
  }
}
