import { RELATIONSHIP_SUBJECT_ID, sharedConnectionsPage } from '@zenqo/contracts/linkedin/atomic-read/fields.ts'
import type { RelationshipCandidate } from '@zenqo/contracts/linkedin/atomic-read/people.ts'
import type { RelationshipCandidatesInput } from '@zenqo/contracts/linkedin/atomic-read/requests.ts'
import { err, ok } from '@zenqo/contracts/result.ts'
import { PEOPLE_SEARCH_ROUTE_PIN_KEY } from '../pins/pins.ts'
import { sduiFailure, type SduiReadFailure, type SduiResult, unrecognized } from './failure.ts'
import type { SduiReadDeps } from './guarded-read.ts'
import { readSemanticPeopleRoute } from './people-route.ts'
import { buildRelationshipCandidatesUrl } from './search-url.ts'

export const SHARED_CONNECTIONS_PAGE_SIZE = 10
const CAPABILITY = 'findRelationshipCandidates'

interface SharedConnectionsPage {
  page: number
  people: { name: string; publicId: string; relationshipSubjectId: string | null; othersCount: number | null }[]
  reportedTotal: number | null
  capped: boolean
  hasMore: boolean
}

const invalidRequest = (message: string) => sduiFailure(CAPABILITY, { reason: 'provider_error', status: null, message })

/** One page of the user's connections who are also connected to the given member. */
export async function readSharedConnectionsPage(
  deps: SduiReadDeps,
  { relationshipSubjectId, page = 1, keywords = '' }: RelationshipCandidatesInput,
): Promise<SduiResult<SharedConnectionsPage>> {
  if (!RELATIONSHIP_SUBJECT_ID.test(relationshipSubjectId) || !sharedConnectionsPage.safeParse(page).success) {
    return invalidRequest('LinkedIn shared-connections request is invalid')
  }
  const route = deps.pins[PEOPLE_SEARCH_ROUTE_PIN_KEY]
  const url = buildRelationshipCandidatesUrl(relationshipSubjectId, route, { keywords, page })
  const scope = { kind: 'relationship_candidates', relationshipSubjectId, keywords: keywords.trim() } as const
  const read = await readSemanticPeopleRoute(deps, url, scope)
  if (!read.ok) return page > 1 && isUnservedPage(read.error) ? err({ reason: 'unsupported_page', page }) : read

  const { people, relationshipSubjects, othersCounts, reportedTotal, capped } = read.data
  if (people.some(person => person.degree !== '1st')) {
    const message = 'LinkedIn shared-connections search returned a non-first-degree identity'
    return sduiFailure(CAPABILITY, unrecognized(message, 'degree_mismatch'))
  }
  const subjectIds = new Map(relationshipSubjects.map(pair => [pair.candidatePublicId, pair.relationshipSubjectId]))
  const isFull = people.length >= SHARED_CONNECTIONS_PAGE_SIZE
  return ok({
    page,
    people: people.map(({ name, publicId }) => ({
      name,
      publicId,
      relationshipSubjectId: subjectIds.get(publicId) ?? null,
      othersCount: othersCounts.get(publicId) ?? null,
    })),
    reportedTotal,
    capped,
    hasMore: isFull && (reportedTotal ?? Infinity) > page * SHARED_CONNECTIONS_PAGE_SIZE,
  })
}

/** The first page of shared connections, reduced to names and public ids. */
export function sduiRelationshipCandidatesProvider(deps: SduiReadDeps) {
  return {
    capability: CAPABILITY,
    async invoke({ relationshipSubjectId }: RelationshipCandidatesInput): Promise<SduiResult<RelationshipCandidate[]>> {
      if (!RELATIONSHIP_SUBJECT_ID.test(relationshipSubjectId)) {
        return invalidRequest('LinkedIn relationship subject identity is invalid')
      }
      const read = await readSharedConnectionsPage(deps, { relationshipSubjectId })
      return read.ok ? ok(read.data.people.map(({ name, publicId }) => ({ name, publicId, degree: '1st' }))) : read
    },
  }
}

const isUnservedPage = (failure: SduiReadFailure) =>
  failure.reason === 'unrecognized_response' || (failure.reason === 'provider_error' && failure.status === 404)
