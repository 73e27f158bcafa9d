import { ok } from '@zenqo/contracts/result.ts'
import { PEOPLE_SEARCH_ROUTE_PIN_KEY } from '../pins/pins.ts'
import { isAllowedPeopleSearchResponseUrl, isValidPeopleSearchRoute } from '../pins/sdui-rules.ts'
import { sduiFailure, type SduiProblem, type SduiResult, unrecognized } from './failure.ts'
import { readPageFlight } from './flight/page-flight.ts'
import { guardedRead, invalidPin, type SduiReadDeps } from './guarded-read.ts'
import {
  parseSduiPeopleSemanticFlight,
  parseSduiReportedTotal,
  type PeopleFlightOutcome,
  type PeopleResults,
} from './people/people-flight.ts'
import { hasSduiRelationshipScopeAttestation } from './people/scope-attestation.ts'

/** Whose connections a page must prove that it lists. An open search has nothing to prove but its URL. */
export type SearchScope =
  | { kind: 'open' }
  | { kind: 'connector_search' }
  | { kind: 'relationship_candidates'; relationshipSubjectId: string; keywords: string }

export interface PeoplePage extends PeopleResults {
  reportedTotal: number | null
  /** The final URL of a connector search. */
  attestedUrl: string | null
}

const NAMES = { read: 'LinkedIn people-search', endpoint: 'SDUI people-search', content: 'people search' }
const NOBODY: PeopleResults = { people: [], relationshipSubjects: [], othersCounts: new Map(), capped: false }

const URL_UNATTESTED: Record<SearchScope['kind'], string> = {
  open: 'LinkedIn did not attest the requested people-search URL',
  connector_search: 'LinkedIn did not attest the requested relationship-scoped URL',
  relationship_candidates: 'LinkedIn did not attest the candidate-scoped relationship URL',
}
const SCOPE_UNATTESTED = 'LinkedIn did not semantically attest the requested relationship scope'
const PEOPLE_SEARCH_PAGE =
  /<title[^>]*>\s*People\s*\|\s*LinkedIn\s*<\/title>|entity-result|searchResultsCluster|window\.__como_rehydration__|people-search-result|viewSearchEntity/i

/** Reads one page of people, and believes it only once it has proved to be the page that was asked for. */
export async function readSemanticPeopleRoute(
  deps: SduiReadDeps,
  url: string,
  scope: SearchScope,
): Promise<SduiResult<PeoplePage>> {
  const capability = scope.kind === 'relationship_candidates' ? 'findRelationshipCandidates' : 'discoverPeople'
  const descriptorKey = PEOPLE_SEARCH_ROUTE_PIN_KEY
  if (!isValidPeopleSearchRoute(deps.pins[descriptorKey]))
    return sduiFailure(capability, invalidPin(deps, descriptorKey))

  const answer = await guardedRead(deps, {
    request: { url, method: 'GET', headers: {} },
    descriptorKey,
    names: NAMES,
    checkFinalUrl: finalUrl => finalUrlProblem(url, finalUrl, scope),
  })
  if (!answer.ok) return sduiFailure(capability, answer.error)

  const { body, finalUrl = null } = answer.data
  const flight = readPageFlight(body)
  const outcome = parseSduiPeopleSemanticFlight(flight)
  if (
    scope.kind === 'relationship_candidates' &&
    !hasSduiRelationshipScopeAttestation(flight, scope.relationshipSubjectId, scope.keywords)
  ) {
    const isTruncated = outcome.status === 'unrecognized' && outcome.detail === 'rows_incomplete'
    return sduiFailure(capability, unrecognized(SCOPE_UNATTESTED, isTruncated ? 'rows_incomplete' : 'scope_unattested'))
  }
  if (outcome.status !== 'results' && outcome.status !== 'empty') {
    return sduiFailure(capability, unreadablePageProblem(body, outcome))
  }
  return ok({
    ...(outcome.status === 'results' ? outcome.results : NOBODY),
    reportedTotal: parseSduiReportedTotal(flight),
    attestedUrl: scope.kind === 'connector_search' ? finalUrl : null,
  })
}

function finalUrlProblem(url: string, finalUrl: string | undefined, { kind }: SearchScope): SduiProblem | null {
  if (!finalUrl) return kind === 'open' ? null : unrecognized(URL_UNATTESTED[kind], 'final_url_missing')
  return isAllowedPeopleSearchResponseUrl(url, finalUrl) ? null : unrecognized(URL_UNATTESTED[kind], 'final_url')
}

function unreadablePageProblem(body: string, outcome: PeopleFlightOutcome): SduiProblem {
  const detail = outcome.status === 'unrecognized' ? outcome.detail : null
  return PEOPLE_SEARCH_PAGE.test(body)
    ? unrecognized('LinkedIn people-search HTML contained no verifiable result cards', detail ?? 'flight_missing')
    : unrecognized('LinkedIn returned unfamiliar people-search HTML', detail ?? 'unfamiliar_html')
}
