/*
 * Answers for the viewer, a page of the viewer's connections, and full profiles, one at a time or
 * in a batch. Both profile forms go through lookUp, so they treat unknown and restricted members
 * alike. They differ in how a failure shows: a single request fails with that status, while a
 * batch lists it under the urn asked for and still returns the others.
 */
import { numberOf } from '../network.ts'
import { apiError, normalized, type Visit, type VisitRoutes } from '../site.ts'
import { distinctEntities, type Entity, fullProfileEntities, summaryEntities } from './profile-entities.ts'

export const peopleRoutes: VisitRoutes = {
  'GET /voyager/api/me': ({ viewer }) => {
    const miniProfile = {
      $type: 'com.linkedin.voyager.identity.shared.MiniProfile',
      entityUrn: `urn:li:fs_miniProfile:${viewer.memberId}`,
      dashEntityUrn: viewer.urn,
      objectUrn: `urn:li:member:${numberOf(viewer.memberId)}`,
      publicIdentifier: viewer.handle,
      firstName: viewer.firstName,
      lastName: viewer.lastName,
    }
    return normalized({ plainId: numberOf(viewer.memberId), '*miniProfile': miniProfile.entityUrn }, [miniProfile])
  },

  'GET /voyager/api/relationships/dash/connections': ({ url, network, now }) => {
    const start = Number(url.searchParams.get('start') ?? 0)
    const count = Number(url.searchParams.get('count') ?? 10)
    // Text that is no number becomes NaN and is refused here, like 1.5 or -1. A start beyond the
    // last connection passes and gives an empty page with the full total.
    if (![start, count].every(value => Number.isInteger(value) && value >= 0)) return apiError(400)
    const members = network.connections.slice(start, start + count)
    const connections = members.map(member => ({
      $type: 'com.linkedin.voyager.dash.relationships.Connection',
      entityUrn: `urn:li:fsd_connection:${member.memberId}`,
      connectedMember: member.urn,
      '*connectedMemberResolutionResult': member.urn,
    }))
    return normalized(
      {
        '*elements': connections.map(({ entityUrn }) => entityUrn),
        paging: { start, count, total: network.connections.length },
      },
      [...connections, ...distinctEntities(members.flatMap(member => summaryEntities(member, now)))],
    )
  },

  'GET /voyager/api/identity/dash/profiles': visit => {
    const identity = visit.url.searchParams.get('memberIdentity')
    if (identity !== null) return oneProfile(identity, visit)
    // 'List(a,b)' gives 'a,b'. A missing parameter or an empty list doesn't match and ends in a
    // 400.
    const ids = /^List\((.+)\)$/.exec(visit.url.searchParams.get('ids') ?? '')?.[1]
    return ids ? profileBatch(ids.split(','), visit) : apiError(400)
  },
}

function oneProfile(identity: string, visit: Visit): Response {
  const found = lookUp(identity, visit)
  if ('status' in found) return apiError(found.status)
  return normalized({ '*elements': [found.urn], paging: { start: 0, count: 10 } }, found.entities)
}

function profileBatch(urns: readonly string[], visit: Visit): Response {
  const results: Record<string, string> = {}
  const errors: Record<string, { status: number }> = {}
  const included: Entity[] = []
  for (const urn of urns) {
    const found = lookUp(urn, visit)
    if ('status' in found) {
      errors[urn] = found
    } else {
      // Keyed by the urn as the client sent it, so that each result can be matched to its request;
      // the star marks a reference to an entity in included.
      results[`*${urn}`] = found.urn
      included.push(...found.entities)
    }
  }
  return normalized({ results, errors }, distinctEntities(included))
}

/**
 * Callers tell the two outcomes apart by the status key, so the successful one must not have a key
 * of that name.
 */
function lookUp(identity: string, { network, now }: Visit): { urn: string; entities: Entity[] } | { status: number } {
  const member = network.find(identity)
  if (!member) return { status: 404 }
  if (network.restricted.has(member)) return { status: 403 }
  return { urn: member.urn, entities: fullProfileEntities(member, network.companies, now) }
}
