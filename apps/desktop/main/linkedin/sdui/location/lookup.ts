import type { GeoResolution } from '@zenqo/contracts/linkedin/atomic-read/results.ts'
import { ok } from '@zenqo/contracts/result.ts'
import { LOCATION_TYPEAHEAD_ENDPOINT_PIN_KEY, LOCATION_TYPEAHEAD_SDUIID_PIN_KEY } from '../../pins/pins.ts'
import { isValidLocationTypeaheadEndpoint, isValidLocationTypeaheadSduiid } from '../../pins/sdui-rules.ts'
import { sduiFailure, type SduiProblem, type SduiResult, unrecognized } from '../failure.ts'
import { guardedRead, invalidPin, type SduiReadDeps } from '../guarded-read.ts'
import { buildSduiDescriptorHeaders } from '../headers.ts'
import { matchLocation } from './match.ts'
import { buildLocationTypeaheadBody, buildLocationTypeaheadUrl, mintParentSpanId } from './request.ts'
import { parseLocationTypeaheadRows } from './rows.ts'

const LOCATION_TYPEAHEAD_HEADER_KEYS = {
  headerNames: 'sdui.locationTypeahead.headerNames',
  staticHeaders: 'sdui.locationTypeahead.staticHeaders',
} as const
const NAMES = { read: 'LinkedIn location lookup', endpoint: 'SDUI location typeahead', content: 'location results' }
const TYPEAHEAD_MARKER = /searchFilterTypeaheadDropdown|FILTER_ITEM_geoUrn_/i

const fail = (problem: SduiProblem) => sduiFailure('discoverPeople', problem)

/** Turns a place name into the geo id that a people search takes as a filter. */
export async function resolveGeoUrn(
  query: string,
  deps: SduiReadDeps & { sessionHeaders: Record<string, string> },
): Promise<SduiResult<GeoResolution>> {
  const endpoint = deps.pins[LOCATION_TYPEAHEAD_ENDPOINT_PIN_KEY]
  const sduiid = deps.pins[LOCATION_TYPEAHEAD_SDUIID_PIN_KEY]
  if (!isValidLocationTypeaheadEndpoint(endpoint)) return fail(invalidPin(deps, LOCATION_TYPEAHEAD_ENDPOINT_PIN_KEY))
  if (!isValidLocationTypeaheadSduiid(sduiid)) return fail(invalidPin(deps, LOCATION_TYPEAHEAD_SDUIID_PIN_KEY))

  const answer = await guardedRead(deps, {
    request: {
      url: buildLocationTypeaheadUrl(mintParentSpanId(), endpoint, sduiid),
      method: 'POST',
      headers: buildSduiDescriptorHeaders(deps.pins, deps.sessionHeaders, LOCATION_TYPEAHEAD_HEADER_KEYS),
      body: buildLocationTypeaheadBody(query, sduiid),
    },
    descriptorKey: LOCATION_TYPEAHEAD_ENDPOINT_PIN_KEY,
    names: NAMES,
  })
  if (!answer.ok) return fail(answer.error)
  if (!TYPEAHEAD_MARKER.test(answer.data.body)) {
    return fail(unrecognized('LinkedIn returned an unfamiliar location-typeahead response'))
  }
  const rows = parseLocationTypeaheadRows(answer.data.body)
  if (rows.length === 0) return fail(unrecognized('LinkedIn location response contained no verifiable candidates'))
  return ok(matchLocation(query, rows))
}
