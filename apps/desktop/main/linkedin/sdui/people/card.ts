/*
 * Turns the search-result cards in a page's rows into people, and drops a card whose identity is
 * in doubt. `semanticCards` collects the card records; `parseSemanticCard` then makes sure that
 * the streamed parts are there, walks the card with its references, and settles identity and name
 * before it reads anything else. The links are the evidence for the identity, so one conflicting
 * link costs the whole card. Headline, location, degree, photo and mutual connections are optional
 * and may be absent from an accepted card.
 */
import type { DiscoveredPerson } from '@zenqo/contracts/linkedin/atomic-read/people.ts'
import { type JsonRecord, trimOrNull, member } from '../../parsing/json-values.ts'
import {
  actionTypeOf,
  distinctIgnoringCase,
  navigationTarget,
  onlyItem,
  semanticActionsOnNode,
  stepsOf,
  viewNameOf,
} from '../flight/actions.ts'
import { type FlightRows, referencedRow, type RowsById } from '../flight/rows.ts'
import { isFlightElement, semanticTextOf, walkSemanticTree } from '../flight/walks.ts'
import { othersCountFromMutualCopy } from './mutual-copy.ts'
import { mutualConnectionsOf, SEMANTIC_MUTUAL_VIEW } from './mutuals.ts'
import { semanticPrimaryPhotoUrl } from './photo.ts'

export interface SemanticCardPerson {
  person: DiscoveredPerson
  memberProfileId: string | null
  /** The mutual connections that the card counts but does not name. */
  othersCount: number | null
}

interface Navigation {
  publicId: string
  memberProfileId: string | null
}

const TITLE_VIEW = 'search-result-lockup-title'
const MEMBER_ID = /^ACoAA[\w-]+$/
const DEGREE = /[•·]\s*(1st|2nd|3rd)/
const MIN_LAZY_CARD_ROWS = 3

export const isResultCard = (record: JsonRecord) => viewNameOf(record) === 'people-search-result'

export const primaryActionsOf = (record: JsonRecord) =>
  semanticActionsOnNode(record).filter(action => actionTypeOf(action) === 'viewSearchEntity')

export function semanticCards({ rows, ambiguousIds }: FlightRows): JsonRecord[] {
  return rows
    .filter(({ id }) => !ambiguousIds.has(id))
    .flatMap(({ value }) => walkSemanticTree(value).records.filter(isResultCard))
}

/** Null when the action does not lead to exactly one profile, with at most one member id. */
export function semanticPrimaryNavigation(action: unknown): Navigation | null {
  const publicId = navigationTarget(action)
  const claimedIds = stepsOf(action).map(step => member(step, 'requestedArguments', 'payload', 'profileId'))
  // The set merges repeated ids, so two steps with the same id agree, while two different ids
  // reject the action. Only undefined counts as no claim: a null or malformed id stays in the set
  // and fails the test at the end.
  const [memberId, ...others] = new Set(claimedIds.filter(id => id !== undefined))
  if (publicId === null || others.length > 0) return null
  if (memberId === undefined) return { publicId, memberProfileId: null }
  return typeof memberId === 'string' && MEMBER_ID.test(memberId) ? { publicId, memberProfileId: memberId } : null
}

/** Null unless the card has fully arrived and all its links, the title's among them, prove one identity. */
export function parseSemanticCard(card: JsonRecord, byId: RowsById): SemanticCardPerson | null {
  if (!hasAllLazyRows(card, byId)) return null
  const { records, lists, complete } = walkSemanticTree(card, byId)
  // A walk that is not complete may have missed a link that contradicts the others, so it proves
  // no identity.
  const identity = complete ? identityOf(records) : null
  const name = identity && nameOf(records, byId)
  if (!identity || !name) return null

  // Position decides here: the first plain text in walk order is the headline, the second is the
  // location, and later ones are ignored.
  const [headline, location] = records.flatMap(plainTextOf)
  const mutualSections = records.filter(record => viewNameOf(record) === SEMANTIC_MUTUAL_VIEW)
  // The last section with a count wins below. Nulls are skipped, so counts of [12, null] still
  // give 12.
  const othersCounts = mutualSections.map(section => othersCountFromMutualCopy(semanticTextOf(section, byId)))
  return {
    person: {
      name,
      publicId: identity.publicId,
      degree: (DEGREE.exec(semanticTextOf(card, byId))?.[1] ?? null) as DiscoveredPerson['degree'],
      ...(headline && { headline }),
      ...(location && { location }),
      photoUrl: semanticPrimaryPhotoUrl(lists, byId, name),
      mutualConnections: mutualConnectionsOf(mutualSections, byId),
    },
    memberProfileId: identity.memberProfileId,
    othersCount: othersCounts.findLast(count => count !== null) ?? null,
  }
}

/** A streamed card lists its parts as references. With one missing, the location could pass for the headline. */
function hasAllLazyRows({ children }: JsonRecord, byId: RowsById): boolean {
  // A flight element is itself an array, so the second test keeps a single inline child from being
  // taken for a list of references.
  if (!Array.isArray(children) || isFlightElement(children)) return true
  return children.length >= MIN_LAZY_CARD_ROWS && children.every(child => referencedRow(child, byId) !== undefined)
}

function identityOf(records: readonly JsonRecord[]): Navigation | null {
  const navigations = records.flatMap(primaryActionsOf).map(semanticPrimaryNavigation)
  // A link without a usable target stays in the set as null. One link to 'ada' and one unusable
  // link make two items, so the card has no identity.
  const publicId = onlyItem(new Set(navigations.map(navigation => navigation?.publicId ?? null)))
  // Links without a member id are left out here: they neither support nor contradict the id that
  // another link gives.
  const memberIds = new Set(navigations.flatMap(navigation => navigation?.memberProfileId ?? []))
  return publicId !== null && memberIds.size <= 1 ? { publicId, memberProfileId: onlyItem(memberIds) } : null
}

/** The text of the title's links. They are among the card's links, so they lead to the card's one identity. */
function nameOf(records: readonly JsonRecord[], byId: RowsById): string | null {
  const links = records
    .filter(record => viewNameOf(record) === TITLE_VIEW)
    .flatMap(title => walkSemanticTree(title, byId).records)
    .filter(record => primaryActionsOf(record).length > 0)
  // Spellings that differ only in case count as one name. Two different names, or no linked text
  // at all, give null, and the caller then drops the card.
  return onlyItem(distinctIgnoringCase(links.map(link => semanticTextOf(link.children, byId)).filter(Boolean)))
}

function plainTextOf(record: JsonRecord): string[] {
  const children = member(record, 'textProps', 'children')
  // Only a list with exactly one item counts as plain text. Text split over several items is
  // skipped, not joined.
  const text = Array.isArray(children) ? trimOrNull(onlyItem(children)) : null
  return text === null ? [] : [text]
}
