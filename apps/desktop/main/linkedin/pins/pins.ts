/*
 * Holds the default value of each LinkedIn endpoint, query identifier and header setting under a
 * named key. The key type is derived from the object itself, so the rules in `pin-rules.ts` and
 * these defaults have to cover the same keys. Every value is a string, and the structured ones are
 * JSON text that has to be parsed before use.
 */
import { LINKEDIN_ORIGIN } from '@zenqo/contracts/linkedin/addresses.ts'

// LinkedIn changes these identifiers from time to time, so no reader spells one out.

export const VOYAGER_PREFIX = `${LINKEDIN_ORIGIN}/voyager/api/`
/**
 * The closing slash matters to the prefix checks: without it, a sibling path that merely begins
 * with the same letters would pass `startsWith`.
 */
export const SDUI_PREFIX = `${LINKEDIN_ORIGIN}/flagship-web/`

/**
 * These three constants double as computed keys in `PINS`. As `const` literals they keep their
 * exact text in the type, so `PinKey` contains them like the keys written out.
 */
export const PEOPLE_SEARCH_ROUTE_PIN_KEY = 'sdui.peopleSearch.route'
export const LOCATION_TYPEAHEAD_ENDPOINT_PIN_KEY = 'sdui.locationTypeahead.endpoint'
export const LOCATION_TYPEAHEAD_SDUIID_PIN_KEY = 'sdui.locationTypeahead.sduiid'

/** Headers whose values come from the live session at each request. */
const SDUI_HEADER_NAMES = JSON.stringify([
  'csrf-token',
  'x-li-page-instance',
  'x-li-track',
  'x-li-lang',
  'x-li-page-instance-tracking-id',
  'x-li-application-instance',
  'x-li-anchor-page-key',
  'x-li-application-version',
])
/**
 * Name and value are both fixed here, in contrast to the list above, which holds names only.
 */
const SDUI_STATIC_HEADERS = JSON.stringify({
  'content-type': 'application/json; charset=UTF-8',
  'x-li-rsc-stream': '1',
})
/**
 * Serves as both the `sduiid` and the `componentId` of the people search.
 */
const FILTER_BAR_ID = 'com.linkedin.sdui.generated.search.dsl.impl.lazyLoadedFilterBar'

/**
 * Each value must satisfy its rule in `pin-rules.ts`, which a test checks for all of them. A
 * changed path must therefore stay under its prefix, and a changed message query identifier must
 * keep its name, a dot and 32 lower-case hex digits.
 */
const PINS = {
  acceptHeader: 'application/vnd.linkedin.normalized+json+2.1',
  xLiLang: 'en_US',
  xRestliProtocolVersion: '2.0.0',
  connectionsPath: `${VOYAGER_PREFIX}relationships/dash/connections`,
  connectionsDecorationId: 'com.linkedin.voyager.dash.deco.web.mynetwork.ConnectionListWithProfile-16',
  graphqlPath: `${VOYAGER_PREFIX}graphql`,
  profilePath: `${VOYAGER_PREFIX}identity/dash/profiles`,
  profileDecorationId: 'com.linkedin.voyager.dash.deco.identity.profile.FullProfileWithEntities-91',
  mePath: `${VOYAGER_PREFIX}me`,
  companyPathPrefix: `${VOYAGER_PREFIX}organization/companies/`,
  sendDmUrl: `${VOYAGER_PREFIX}voyagerMessagingDashMessengerMessages?action=createMessage`,
  dmReadPath: `${VOYAGER_PREFIX}voyagerMessagingGraphQL/graphql`,
  dmMessagesQueryId: 'messengerMessages.1561582483b8a511147478d8c099b03d',
  dmMessagesAnchorQueryId: 'messengerMessages.d8ea76885a52fd5dc5c317078ab7c977',
  dmConversationsQueryId: 'messengerConversations.9501074288a12f3ae9e3c7ea243bccbf',
  [PEOPLE_SEARCH_ROUTE_PIN_KEY]: `${SDUI_PREFIX}search/results/people/`,
  'sdui.peopleSearch.endpoint': `${SDUI_PREFIX}rsc-action/actions/component`,
  'sdui.peopleSearch.sduiid': FILTER_BAR_ID,
  'sdui.peopleSearch.componentId': FILTER_BAR_ID,
  'sdui.peopleSearch.headerNames': SDUI_HEADER_NAMES,
  'sdui.peopleSearch.staticHeaders': SDUI_STATIC_HEADERS,
  [LOCATION_TYPEAHEAD_ENDPOINT_PIN_KEY]: `${SDUI_PREFIX}rsc-action/actions/server-request`,
  [LOCATION_TYPEAHEAD_SDUIID_PIN_KEY]: 'com.linkedin.sdui.search.filters.requests.FiltersLocationTypeaheadRequest',
  'sdui.locationTypeahead.headerNames': SDUI_HEADER_NAMES,
  'sdui.locationTypeahead.staticHeaders': SDUI_STATIC_HEADERS,
}

/**
 * Adding an entry to `PINS` widens this type, and `PIN_RULES` then fails to compile until it has a
 * rule for the new key.
 */
export type PinKey = keyof typeof PINS
export type VoyagerPins = Readonly<Record<PinKey, string>>

/**
 * `freeze` is shallow, which is enough here because the values are strings. It returns the same
 * object, so `PINS` is frozen as well.
 */
export const DEFAULT_VOYAGER_PINS: VoyagerPins = Object.freeze(PINS)
