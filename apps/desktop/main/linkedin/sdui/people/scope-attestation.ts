import { RELATIONSHIP_SUBJECT_ID } from '@zenqo/contracts/linkedin/atomic-read/fields.ts'
import { asList, isRecord, member } from '../../parsing/json-values.ts'
import { onlyItem } from '../flight/actions.ts'
import type { PageFlight } from '../flight/page-flight.ts'
import { walkStructuredValues } from '../flight/walks.ts'

export const SHARED_CONNECTIONS_ORIGIN = 'SHARED_CONNECTIONS_CANNED_SEARCH'
const FILTER_BAR_COMPONENT_KEY = 'SearchResults_SearchResultsFilterBar'

/**
 * Whether the page itself says that it lists the connections shared with this member. The action that loads its filter
 * bar carries the search's parameters. Without this check, people could be recorded as the wrong person's mutuals.
 */
export function hasSduiRelationshipScopeAttestation(flight: PageFlight, subjectId: string, keywords = ''): boolean {
  if (!RELATIONSHIP_SUBJECT_ID.test(subjectId)) return false
  if (flight.status !== 'present' || !flight.complete || flight.ambiguousIds.size > 0) return false
  const records = walkStructuredValues(flight.rows.map(({ value }) => value)) ?? []
  const actions = records.flatMap(record => asList(member(record, 'onAppear', 'actions')))
  const payload = onlyItem(actions.map(filterBarPayloadOf).filter(isRecord))
  const expected = {
    keywords,
    origin: SHARED_CONNECTIONS_ORIGIN,
    network: JSON.stringify(['F']),
    connectionOf: JSON.stringify([subjectId]),
    vertical: 'People',
    navOnly: false,
  }
  return Object.entries(expected).every(([key, value]) => payload?.[key] === value)
}

function filterBarPayloadOf(action: unknown): unknown {
  const value = member(action, 'value')
  const request = member(value, 'content', 'asyncContent')
  const isFilterBarAction =
    member(action, '$type') === 'proto.sdui.actions.core.ReplaceComponent' &&
    replacesFilterBar(value) &&
    member(value, 'content', '$case') === 'asyncContent' &&
    member(request, '$type') === 'proto.sdui.actions.core.AsyncComponentRequest' &&
    member(request, 'requestedArguments', '$type') === 'proto.sdui.actions.requests.RequestedArguments'
  return isFilterBarAction ? member(request, 'requestedArguments', 'payload') : null
}

/** A component is named by `componentKey`, by `key`, or by both, which must then agree. */
function replacesFilterBar(value: unknown): boolean {
  const names = [member(value, 'componentKey'), keyedComponentId(member(value, 'key'))].filter(
    name => name !== undefined && name !== '',
  )
  return names.length > 0 && names.every(name => name === FILTER_BAR_COMPONENT_KEY)
}

/** Undefined without a key, null for a malformed one. */
function keyedComponentId(key: unknown): string | null | undefined {
  if (key === undefined) return undefined
  const id = member(key, 'value', 'id')
  const isIdKey = member(key, '$type') === 'proto.sdui.Key' && member(key, 'value', '$case') === 'id'
  return isIdKey && typeof id === 'string' && id !== '' ? id : null
}
