/*
 * Decides whether a text is acceptable as the value of a given pin. `validatePinValue` looks up
 * the rule for the key in `PIN_RULES` and runs it. The rules are small predicates on length and
 * characters, and the URL rules also require a fixed LinkedIn prefix; those for structured values
 * rely on the parsers in `sdui-rules.ts`.
 */
import { type PinKey, SDUI_PREFIX, VOYAGER_PREFIX } from './pins.ts'
import {
  isValidLocationTypeaheadEndpoint,
  isValidLocationTypeaheadSduiid,
  isValidPeopleSearchRoute,
  parseHeaderNameList,
  parseStaticHeaderMap,
} from './sdui-rules.ts'

type Rule = (value: string) => boolean

const MAX_HEADER = 256
const MAX_TOKEN = 256
const MAX_URL = 512
const MAX_SDUI_ID = 512
const ALLOWED_SDUI_QUERY_PARAMS = ['componentId', 'sduiid', 'parentSpanId']
/**
 * Leaves out `?`, `#` and `%`, so a plain path can carry no query, fragment or percent-encoding.
 */
const PLAIN_PATH = /^[\w/.-]+$/

/** What follows the prefix; empty when the value is too long or lies elsewhere. */
const restAfter = (prefix: string, value: string) =>
  value.length <= MAX_URL && value.startsWith(prefix) ? value.slice(prefix.length) : ''
/**
 * Refuses a leading slash, a double slash and two dots in a row, so `../me` fails although its
 * characters are all allowed.
 */
const staysUnderPrefix = (rest: string) => !/^\/|\.\.|\/\//.test(rest)

/**
 * Printable ASCII only, from space to tilde. Without the `m` flag `$` matches just the very end,
 * so a trailing line break fails too.
 */
const header: Rule = value => value.length <= MAX_HEADER && /^[ -~]+$/.test(value)
const token: Rule = value => value.length <= MAX_TOKEN && /^[\w.-]+$/.test(value)
/**
 * A value that is too long or outside the prefix leaves an empty rest, which the pattern refuses
 * because it needs at least one character.
 */
const path: Rule = value => {
  const rest = restAfter(VOYAGER_PREFIX, value)
  return PLAIN_PATH.test(rest) && staysUnderPrefix(rest)
}
/**
 * Allows a query, but only one question mark: `a?b?c` splits into three pieces and fails.
 */
const url: Rule = value => {
  const rest = restAfter(VOYAGER_PREFIX, value)
  return /^[\w/.%=&?-]+$/.test(rest) && staysUnderPrefix(rest) && rest.split('?').length <= 2
}
const dmMessagesQuery: Rule = value => /^messengerMessages\.[0-9a-f]{32}$/.test(value)
const dmConversationsQuery: Rule = value => /^messengerConversations\.[0-9a-f]{32}$/.test(value)
/**
 * Unlike the other patterns here, this one ends in `*`, so an empty value passes.
 */
const sduiId: Rule = value => value.length <= MAX_SDUI_ID && /^[\w.:,/=+-]*$/.test(value)
const headerNameList: Rule = value => parseHeaderNameList(value) !== null
const staticHeaderMap: Rule = value => parseStaticHeaderMap(value) !== null

/**
 * The path must be plain and each query pair must have an allowed name and a non-empty value.
 * `a?componentId=b&sduiid=c` passes, `a?next=b` fails on the name, and a bare `a?` fails because
 * its empty query is still checked as one pair.
 */
function validSduiEndpoint(value: string): boolean {
  const [path = '', query, ...more] = restAfter(SDUI_PREFIX, value).split('?')
  if (!PLAIN_PATH.test(path) || !staysUnderPrefix(path) || more.length > 0) return false
  const isAllowed = (pair: string) => ALLOWED_SDUI_QUERY_PARAMS.includes(/^(\w+)=[\w.:%=+/-]+$/.exec(pair)?.[1] ?? '')
  return query === undefined || query.split('&').every(isAllowed)
}

/**
 * The `Record` type makes the compiler demand a rule for every pin key, so a pin cannot be added
 * without one.
 */
const PIN_RULES: Record<PinKey, Rule> = {
  acceptHeader: header,
  xLiLang: token,
  xRestliProtocolVersion: token,
  connectionsPath: path,
  connectionsDecorationId: token,
  graphqlPath: path,
  profilePath: path,
  profileDecorationId: token,
  mePath: path,
  companyPathPrefix: path,
  sendDmUrl: url,
  dmReadPath: value => value === `${VOYAGER_PREFIX}voyagerMessagingGraphQL/graphql`,
  dmMessagesQueryId: dmMessagesQuery,
  dmMessagesAnchorQueryId: dmMessagesQuery,
  dmConversationsQueryId: dmConversationsQuery,
  'sdui.peopleSearch.route': isValidPeopleSearchRoute,
  'sdui.peopleSearch.endpoint': validSduiEndpoint,
  'sdui.peopleSearch.sduiid': sduiId,
  'sdui.peopleSearch.componentId': sduiId,
  'sdui.peopleSearch.headerNames': headerNameList,
  'sdui.peopleSearch.staticHeaders': staticHeaderMap,
  'sdui.locationTypeahead.endpoint': isValidLocationTypeaheadEndpoint,
  'sdui.locationTypeahead.sduiid': isValidLocationTypeaheadSduiid,
  'sdui.locationTypeahead.headerNames': headerNameList,
  'sdui.locationTypeahead.staticHeaders': staticHeaderMap,
}

/** Readers check a pin before they build a URL from it. A key without a rule is never valid. */
export function validatePinValue(key: string, value: string): boolean {
  // `hasOwn` has to come first: a plain index would also find inherited functions such as
  // `constructor` and call them as rules.
  return Object.hasOwn(PIN_RULES, key) && PIN_RULES[key as PinKey](value)
}
