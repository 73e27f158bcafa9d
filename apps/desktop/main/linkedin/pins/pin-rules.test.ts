/*
 * Checks the pin rules against the built-in pins and against hand-picked edge cases, then checks
 * which final URLs count as the same people search. The tables pair an input with the expected
 * verdict, so a new edge case is one more row.
 */
import { expect, test } from 'vitest'
import { validatePinValue } from './pin-rules.ts'
import { DEFAULT_VOYAGER_PINS, SDUI_PREFIX, VOYAGER_PREFIX } from './pins.ts'
import { isAllowedPeopleSearchResponseUrl } from './sdui-rules.ts'

const SEARCH = 'https://www.linkedin.com/search/results/people/'

test('every pin of the build keeps its rule', () => {
  // Comparing the list of failing pins with an empty one makes a failure show the offending keys
  // and values.
  expect(Object.entries(DEFAULT_VOYAGER_PINS).filter(([key, value]) => !validatePinValue(key, value))).toEqual([])
})

// The rows with 512 and 513 characters pin down the length limit from both sides. The
// `constructor` row covers a name that every object inherits and that must not be taken for a
// rule.
test.each([
  ['mePath', 'https://evil.example/voyager/api/me', false],
  ['mePath', `${VOYAGER_PREFIX}../me`, false],
  ['mePath', `${VOYAGER_PREFIX}/me`, false],
  ['mePath', VOYAGER_PREFIX.padEnd(512, 'a'), true],
  ['mePath', VOYAGER_PREFIX.padEnd(513, 'a'), false],
  ['sendDmUrl', `${VOYAGER_PREFIX}a?b?c`, false],
  ['dmMessagesQueryId', `messengerMessages.${'A'.repeat(32)}`, false],
  ['sdui.peopleSearch.endpoint', `${SDUI_PREFIX}a?componentId=b&sduiid=c`, true],
  ['sdui.peopleSearch.endpoint', `${SDUI_PREFIX}a?next=b`, false],
  ['sdui.peopleSearch.route', SEARCH, true],
  ['sdui.peopleSearch.route', `${SEARCH}?`, false],
  ['sdui.peopleSearch.route', SEARCH.replace('.com', '.com:443'), false],
  ['sdui.peopleSearch.headerNames', '["a", 1]', false],
  ['sdui.peopleSearch.staticHeaders', '{"Cookie": "a"}', false],
  ['sdui.peopleSearch.staticHeaders', '{"a": "\\t"}', false],
  ['sdui.locationTypeahead.endpoint', `${SDUI_PREFIX}rsc-action/actions/a/b`, false],
  ['constructor', 'a', false],
])('the rule of %s decides case %#', (key, value, isValid) => {
  expect(validatePinValue(key, value)).toBe(isValid)
})

// Another order of the parameters and the other route are accepted. A lost parameter, a repeated
// one or a different host is not.
test.each([
  [`${SDUI_PREFIX}search/results/people/?b=2&a=1`, true],
  [`${SEARCH}?a=1`, false],
  [`${SEARCH}?a=1&b=2&b=2`, false],
  [`${SEARCH.replace('www.', '')}?a=1&b=2`, false],
])('a search that ends at %s is the same search: %s', (finalUrl, isAllowed) => {
  expect(isAllowedPeopleSearchResponseUrl(`${SEARCH}?a=1&b=2`, finalUrl)).toBe(isAllowed)
})
