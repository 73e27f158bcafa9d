/*
 * Maps a device job op to the atomic read request that serves it, converting profile URNs to the
 * bare member ids those requests take.
 */
import type { DeviceJobOp } from '@zenqo/contracts/devices/device-jobs.ts'
import type { AtomicReadEnvelope } from '@zenqo/contracts/linkedin/atomic-read/requests.ts'
import { PROFILE_URN_PREFIX } from '../../../linkedin/parsing/urn-map.ts'

/**
 * Null for a missing URN or one with another prefix, which callers must tell apart from an id.
 */
const memberIdIn = (urn: string | undefined) =>
  urn?.startsWith(PROFILE_URN_PREFIX) ? urn.slice(PROFILE_URN_PREFIX.length) : null

/** The atomic read that carries out an op, not yet validated; null when there is none. */
export function envelopeForDeviceJobOp(op: DeviceJobOp): AtomicReadEnvelope | null {
  switch (op.op) {
    case 'shared_connections': {
      const relationshipSubjectId = memberIdIn(op.anchorUrn)
      if (relationshipSubjectId === null) return null
      const input = { relationshipSubjectId, page: op.page, ...(op.keywords && { keywords: op.keywords }) }
      return { operation: 'find_relationship_candidates', input }
    }
    case 'search_people': {
      const connectionOf = memberIdIn(op.query.connectionOf)
      // The later spread replaces the URN from op.query with the bare id. When no id can be taken
      // from it, the spread adds nothing and the query's own value stays.
      return {
        operation: 'search_people',
        input: { ...op.query, ...(connectionOf && { connectionOf }), page: op.page },
      }
    }
    case 'profile_by_vanity':
      return { operation: 'get_profile', input: { publicId: op.vanity } }
    case 'profile_full': {
      // An empty vanity also falls back to the member id, because of the || operator.
      const publicId = op.vanity || memberIdIn(op.urn)
      return publicId === null ? null : { operation: 'get_profile', input: { publicId } }
    }
    case 'resolve_location':
      return { operation: 'resolve_location', input: { query: op.text } }
    default:
      return null
  }
}
