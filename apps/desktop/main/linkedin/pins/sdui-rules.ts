import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { LINKEDIN_ORIGIN } from '@zenqo/contracts/linkedin/addresses.ts'
import { parseUrl } from '@zenqo/contracts/parse-url.ts'
import { z } from 'zod'

// What the pins of LinkedIn's server-driven pages may look like.

const MAX_ROUTE_LENGTH = 512
const MAX_DESCRIPTOR_LENGTH = 512
const MAX_JSON_LENGTH = 2048
const MAX_HEADER_NAMES = 32
const MAX_HEADER_NAME_LEN = 128
const MAX_STATIC_HEADERS = 32
const MAX_STATIC_VALUE_LEN = 512

/** Their values come from the live session, so a pin may never fix them. */
export const SESSION_HEADER_NAMES = [
  'csrf-token',
  'cookie',
  'x-li-track',
  'x-li-page-instance',
  'x-li-page-instance-tracking-id',
  'x-li-application-instance',
]
export const PEOPLE_SEARCH_PATHS = ['/flagship-web/search/results/people/', '/search/results/people/']
const LOCATION_ACTION_PREFIX = '/flagship-web/rsc-action/actions/'

const headerName = z
  .string()
  .max(MAX_HEADER_NAME_LEN)
  .regex(/^[\w!#$%&'*+.^`|~-]+$/)
const HeaderNameList = z.array(headerName).min(1).max(MAX_HEADER_NAMES)
const StaticHeaderMap = z
  .record(
    headerName.refine(name => !SESSION_HEADER_NAMES.includes(name.toLowerCase())),
    z
      .string()
      .max(MAX_STATIC_VALUE_LEN)
      .regex(/^[ -~]*$/),
  )
  .refine(headers => Object.keys(headers).length <= MAX_STATIC_HEADERS)

const parseJsonCapped = <Value>(schema: z.ZodType<Value>, text: string) =>
  text.length <= MAX_JSON_LENGTH ? parseJsonAs(schema, text) : null

/** Null when the pin breaks its rule. */
export const parseHeaderNameList = (pin: string) => parseJsonCapped(HeaderNameList, pin)
/** Null when the pin breaks its rule. */
export const parseStaticHeaderMap = (pin: string) => parseJsonCapped(StaticHeaderMap, pin)

/** The path of a URL that is written as exactly LinkedIn's origin and that path. */
function barePath(value: unknown, maxLength: number): string | null {
  if (typeof value !== 'string' || value.length > maxLength) return null
  const path = parseUrl(value)?.pathname
  return path !== undefined && value === LINKEDIN_ORIGIN + path ? path : null
}

export function isValidPeopleSearchRoute(value: unknown): value is string {
  return PEOPLE_SEARCH_PATHS.includes(barePath(value, MAX_ROUTE_LENGTH) ?? '')
}

export function isValidLocationTypeaheadEndpoint(value: unknown): value is string {
  const path = barePath(value, MAX_DESCRIPTOR_LENGTH) ?? ''
  return path.startsWith(LOCATION_ACTION_PREFIX) && /^[\w.-]+$/.test(path.slice(LOCATION_ACTION_PREFIX.length))
}

export function isValidLocationTypeaheadSduiid(value: unknown): value is string {
  if (typeof value !== 'string' || value.length > MAX_DESCRIPTOR_LENGTH) return false
  return /^com\.linkedin\.sdui\.[\w.:-]+$/.test(value) && /Location.*TypeaheadRequest/.test(value)
}

/** Whether the answer is still the search that was asked for: LinkedIn may move it between its two paths, no more. */
export function isAllowedPeopleSearchResponseUrl(requestUrl: string, finalUrl: string): boolean {
  const requested = peopleSearchQuery(requestUrl)
  return requested !== null && requested === peopleSearchQuery(finalUrl)
}

/** The query in an order of its own; null for a URL that is not a people search. */
function peopleSearchQuery(address: string): string | null {
  const url = parseUrl(address)
  if (url?.origin !== LINKEDIN_ORIGIN || url.username || url.password || url.hash) return null
  if (!PEOPLE_SEARCH_PATHS.includes(url.pathname)) return null
  return Array.from(url.searchParams, pair => JSON.stringify(pair))
    .sort()
    .join()
}
