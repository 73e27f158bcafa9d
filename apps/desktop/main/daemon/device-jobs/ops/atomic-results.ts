import type { DeviceJobOp, DeviceJobOpOf } from '@zenqo/contracts/devices/device-jobs.ts'
import { LINKEDIN_ORIGIN } from '@zenqo/contracts/linkedin/addresses.ts'
import { linkedinAtomicReadEnvelopeSchema } from '@zenqo/contracts/linkedin/atomic-read/requests.ts'
import type { AtomicReadSuccessResult, GeoResolution } from '@zenqo/contracts/linkedin/atomic-read/results.ts'
import { isAllowedPeopleSearchResponseUrl } from '../../../linkedin/pins/sdui-rules.ts'
import { buildPeopleSearchUrl } from '../../../linkedin/sdui/search-url.ts'
import { envelopeForDeviceJobOp } from './envelopes.ts'
import { failure, type OpResult } from './outcome.ts'
import { bounded, fullProfileOf, peopleOf } from './people.ts'

const SEARCH_PAGE_SIZE = 10
const MAX_GEO_CANDIDATES = 10

type SearchRead = Extract<AtomicReadSuccessResult, { operation: 'search_people' }>

/** What the server gets for an op whose atomic read succeeded. */
export function resultOfAtomicRead(op: DeviceJobOp, read: AtomicReadSuccessResult): OpResult {
  if (read.operation === 'find_relationship_candidates') {
    const { reportedTotal = null, hasMore = false } = read
    return { outcome: 'ok', people: peopleOf(read), reportedTotal, hasMore }
  }
  if (read.operation === 'resolve_location') return locationResult(read.data)
  if (read.operation === 'search_people' && op.op === 'search_people') return searchResult(op, read)
  if (read.operation !== 'get_profile') return failure('unsupported_op')
  if (op.op === 'profile_full') return { outcome: 'ok', profile: fullProfileOf(read.data, op) }
  return read.data.fsdUrn ? { outcome: 'ok', urn: read.data.fsdUrn } : failure('no_urn')
}

function locationResult(geo: GeoResolution): OpResult {
  if (geo.kind !== 'ambiguous') return { outcome: 'ok', geoUrn: geo.kind === 'resolved' ? geo.geoId : null }
  const candidates = geo.candidates.slice(0, MAX_GEO_CANDIDATES)
  const geoCandidates = candidates.map(({ geoId, label }) => ({ geoId, label: bounded(label) }))
  return { outcome: 'ok', geoUrn: null, geoCandidates }
}

function searchResult(op: DeviceJobOpOf<'search_people'>, read: SearchRead): OpResult {
  const people = peopleOf(read)
  const result = { outcome: 'ok', people, hasMore: people.length >= SEARCH_PAGE_SIZE } as const
  if (op.query.connectionOf === undefined) return result

  // The server records these people as the connector's connections, so the page must prove that it was that search.
  const finalUrl = attestedUrlOf(op, read)
  if (!finalUrl || people.some(person => person.degree !== 2)) return failure('scope_unattested')
  return { ...result, searchScope: { query: op.query, page: op.page, finalUrl } }
}

function attestedUrlOf(op: DeviceJobOp, { scopeUrls = [] }: SearchRead): string | null {
  const envelope = linkedinAtomicReadEnvelopeSchema.safeParse(envelopeForDeviceJobOp(op)).data
  const [finalUrl] = scopeUrls
  if (envelope?.operation !== 'search_people' || !finalUrl || scopeUrls.length > 1) return null
  const expected = buildPeopleSearchUrl(envelope.input, `${LINKEDIN_ORIGIN}/search/results/people/`)
  return isAllowedPeopleSearchResponseUrl(expected, finalUrl) ? finalUrl : null
}
