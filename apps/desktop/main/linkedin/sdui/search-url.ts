/*
 * Builds the addresses of two people searches: a general one with filters, and one for the
 * connections shared with a member. Both leave out undefined parameters, write lists as JSON text
 * and name the page only after the first. The origin, network and connector of the second must
 * stay equal to what `hasSduiRelationshipScopeAttestation` expects to find on the page.
 */
import { DEFAULT_NETWORK } from '@zenqo/contracts/linkedin/atomic-read/fields.ts'
import type { SearchPeopleInput } from '@zenqo/contracts/linkedin/atomic-read/requests.ts'
import { SHARED_CONNECTIONS_ORIGIN } from './people/scope-attestation.ts'

/** One page of a search. */
export type PeopleSearchFilters = Partial<Omit<SearchPeopleInput, 'pageCount'>>

export function buildPeopleSearchUrl(filters: PeopleSearchFilters, route: string): string {
  const keywords = filters.keywords?.trim()
  // Without keywords, the title takes their place.
  const title = keywords ? filters.title?.replaceAll('"', '').trim() : undefined
  // With keywords 'go' and title 'CTO', the title becomes a quoted facet; its own quotes were
  // removed so that they cannot end the phrase early. With blank keywords, 'CTO' is sent as the
  // keywords and there is no title facet.
  const facets = {
    geoUrn: jsonList(filters.geoUrns),
    connectionOf: jsonList([filters.connectionOf ?? '']),
    currentCompany: jsonList(filters.currentCompanies),
    pastCompany: jsonList(filters.pastCompanies),
    schoolFilter: jsonList(filters.schools),
    title: title ? `"${title}"` : undefined,
  }
  // An empty string is not undefined, so `keywords` appears in the address even when blank. The
  // network is not among the facets, so filtering by it alone does not change the origin.
  return withQuery(route, {
    keywords: keywords || (filters.title?.trim() ?? ''),
    origin: Object.values(facets).some(Boolean) ? 'FACETED_SEARCH' : 'GLOBAL_SEARCH_HEADER',
    page: laterPage(filters.page),
    network: jsonList(filters.network) ?? jsonList(DEFAULT_NETWORK),
    ...facets,
  })
}

export function buildRelationshipCandidatesUrl(
  subjectId: string,
  route: string,
  { keywords, page }: { keywords?: string; page?: number } = {},
): string {
  // Drops `/flagship-web` only where it stands directly before the closing people-results path;
  // any other route stays as it is.
  return withQuery(route.replace(/\/flagship-web(\/search\/results\/people\/)$/, '$1'), {
    origin: SHARED_CONNECTIONS_ORIGIN,
    network: jsonList(['F']),
    connectionOf: jsonList([subjectId]),
    keywords: keywords?.trim() || undefined,
    page: laterPage(page),
  })
}

const laterPage = (page = 1) => (page > 1 ? String(page) : undefined)

function jsonList(values: readonly string[] = []): string | undefined {
  // Blank values are dropped, and a list with nothing left gives undefined, which lets the caller
  // fall back to the default network.
  const present = values.filter(value => value.trim() !== '')
  return present.length > 0 ? JSON.stringify(present) : undefined
}

function withQuery(route: string, parameters: Record<string, string | undefined>): string {
  const present = Object.entries(parameters).filter((entry): entry is [string, string] => entry[1] !== undefined)
  // The route must not carry a query of its own, because the question mark is always added.
  return `${route}?${new URLSearchParams(present)}`
}
