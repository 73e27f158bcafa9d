/*
 * Runs one people search: it builds the address from the filters and the pinned route, reads that
 * page, and fails a connector-scoped search if anyone on it is not second degree.
 */
import { PEOPLE_SEARCH_ROUTE_PIN_KEY } from '../pins/pins.ts'
import { sduiFailure, type SduiResult, unrecognized } from './failure.ts'
import type { SduiReadDeps } from './guarded-read.ts'
import { type PeoplePage, readSemanticPeopleRoute } from './people-route.ts'
import { buildPeopleSearchUrl, type PeopleSearchFilters } from './search-url.ts'

export async function readSduiPeopleSearch(
  deps: SduiReadDeps,
  filters: PeopleSearchFilters,
): Promise<SduiResult<PeoplePage>> {
  const url = buildPeopleSearchUrl(filters, deps.pins[PEOPLE_SEARCH_ROUTE_PIN_KEY])
  // The check below is strict: a null degree also differs from '2nd', so one person without a
  // known degree rejects the whole page.
  const page = await readSemanticPeopleRoute(deps, url, { kind: filters.connectionOf ? 'connector_search' : 'open' })
  // Any other degree means that LinkedIn ignored the connector.
  if (page.ok && filters.connectionOf && page.data.people.some(person => person.degree !== '2nd')) {
    const message = 'LinkedIn connector-scoped search returned a non-second-degree result'
    return sduiFailure('discoverPeople', unrecognized(message, 'degree_mismatch'))
  }
  return page
}
