import { ok } from '@zenqo/contracts/result.ts'
import { expect, test, vi } from 'vitest'
import { bodyOf, type LinkedInHttpRequest, type LinkedInHttpResponse, synthetic } from '../http-port.ts'
import { DEFAULT_VOYAGER_PINS, PEOPLE_SEARCH_ROUTE_PIN_KEY } from '../pins/pins.ts'
import { readSduiPeopleSearch } from './people-search.ts'
import { buildPeopleSearchUrl } from './search-url.ts'
import { readSharedConnectionsPage } from './shared-connections.ts'
import { card, filterBar, pageOf } from './testing/flights.ts'

const SUBJECT = 'ACoAAsubject'
const FRIEND = card('ada', { degree: '1st' })

function depsFor(body: string, response: Partial<LinkedInHttpResponse> = {}) {
  const fetch = async ({ url }: LinkedInHttpRequest) => ({
    status: 200,
    ok: true,
    finalUrl: url,
    ...bodyOf(body),
    ...response,
  })
  const budget = { tryConsume: vi.fn(async () => ok()), recordAnomaly: vi.fn(async () => {}) }
  return { pins: DEFAULT_VOYAGER_PINS, http: { fetch }, budget, counter: 0 }
}
const readShared = (deps: ReturnType<typeof depsFor>, page = 1) =>
  readSharedConnectionsPage(deps, { relationshipSubjectId: SUBJECT, page })

test.each([
  [{ keywords: ' a b ', page: 1, geoUrns: [' '] }, 'keywords=a+b&origin=GLOBAL_SEARCH_HEADER&network=["S","O"]'],
  [{ keywords: '', title: 'CTO', page: 2 }, 'keywords=CTO&origin=GLOBAL_SEARCH_HEADER&page=2&network=["S","O"]'],
  [
    { keywords: 'a', title: '"CTO"', schools: ['1'], pastCompanies: ['2'], geoUrns: ['3'] },
    'keywords=a&origin=FACETED_SEARCH&network=["S","O"]&geoUrn=["3"]&pastCompany=["2"]&schoolFilter=["1"]&title="CTO"',
  ],
])('the filters %j become %s', (filters, query) => {
  expect(decodeURIComponent(buildPeopleSearchUrl(filters, ''))).toBe(`?${query}`)
})

test('shared connections are read from a page that attests its scope', async () => {
  const read = await readShared(depsFor(pageOf(filterBar(SUBJECT), FRIEND, ['About 1,234 results'])))
  expect(read).toMatchObject({ data: { people: [{ publicId: 'ada' }], reportedTotal: 1234, hasMore: false } })
})

test('a second-degree person among shared connections fails the read, on any page', async () => {
  const read = await readShared(depsFor(pageOf(filterBar(SUBJECT), card('eve'))), 3)
  expect(read).toMatchObject({ error: { reason: 'unrecognized_response', check: 'degree_mismatch' } })
})

const OTHER_KEY = { key: { $type: 'proto.sdui.Key', value: { $case: 'id', id: 'Sidebar' } } }
const TRUNCATED = `${pageOf(filterBar(SUBJECT), ['$Lff'])}<script>window.__como_rehydration__.push("")</script>`

test.each([
  ['no filter bar', pageOf(FRIEND), {}, 'scope_unattested'],
  ["another member's scope", pageOf(filterBar('ACoAAother'), FRIEND), {}, 'scope_unattested'],
  ['keywords that were not asked for', pageOf(filterBar(SUBJECT, { keywords: 'x' }), FRIEND), {}, 'scope_unattested'],
  ['two filter bars', pageOf(filterBar(SUBJECT), filterBar(SUBJECT), FRIEND), {}, 'scope_unattested'],
  ['an action for another component', pageOf(filterBar(SUBJECT, {}, OTHER_KEY), FRIEND), {}, 'scope_unattested'],
  ['a truncated flight', TRUNCATED, {}, 'rows_incomplete'],
  ['no cards', pageOf(filterBar(SUBJECT)), {}, 'no_cards'],
  [
    'another final URL',
    pageOf(filterBar(SUBJECT), FRIEND),
    { finalUrl: 'https://www.linkedin.com/feed/' },
    'final_url',
  ],
  ['no final URL', pageOf(filterBar(SUBJECT), FRIEND), { finalUrl: '' }, 'final_url_missing'],
])('a page with %s is refused, and as a later page is unsupported', async (_, body, response, check) => {
  expect(await readShared(depsFor(body, response))).toMatchObject({ error: { reason: 'unrecognized_response', check } })
  expect(await readShared(depsFor(body, response), 3)).toMatchObject({ error: { reason: 'unsupported_page', page: 3 } })
})

test.each([
  ['', synthetic(429), { reason: 'rate_limited' }, 1],
  ['', synthetic(999), { reason: 'checkpoint_required' }, 1],
  ['', synthetic(403), { reason: 'session_required' }, 0],
  ['', synthetic(0), { reason: 'provider_error', status: 0 }, 0],
  ['<title>Security Verification | LinkedIn</title>', {}, { reason: 'checkpoint_required', status: 200 }, 1],
  ['<title>People | LinkedIn</title>', {}, { check: 'flight_missing' }, 0],
  ['<p>Hello</p>', {}, { check: 'unfamiliar_html' }, 0],
  [pageOf(card('eve', { degree: '3rd' })), {}, { check: 'degree_mismatch' }, 0],
])('a connector search fails with $2', async (body, response, error, anomalies) => {
  const deps = depsFor(body, response)
  expect(await readSduiPeopleSearch(deps, { connectionOf: SUBJECT, network: ['S'] })).toMatchObject({ error })
  expect(deps.budget.recordAnomaly).toHaveBeenCalledTimes(anomalies)
})

test('a route pinned to another host is reported as broken, and spends no read', async () => {
  const pins = { ...DEFAULT_VOYAGER_PINS, [PEOPLE_SEARCH_ROUTE_PIN_KEY]: 'https://evil.example/search/results/people/' }
  const deps = { ...depsFor(''), pins, emitBreak: vi.fn() }
  expect(await readSduiPeopleSearch(deps, { keywords: 'a' })).toMatchObject({ error: { reason: 'descriptor_broken' } })
  expect(deps.emitBreak).toHaveBeenCalledOnce()
  expect(deps.budget.tryConsume).not.toHaveBeenCalled()
})
