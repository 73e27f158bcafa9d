/*
 * Tests the people parser on whole pages built from rows, and the photo reader directly on an
 * image element. `parse` sends the rows through the real page reader and parser, and `resultsOf`
 * unwraps the people or fails with the full outcome. The tables cover cards without a proven
 * identity, member ids, mutual-connection lines, pages without people and photo addresses.
 */
import { expect, test } from 'vitest'
import { readPageFlight } from '../flight/page-flight.ts'
import { card, element, link, pageOf, view } from '../testing/flights.ts'
import { parseSduiPeopleSemanticFlight } from './people-flight.ts'
import { primaryPhotoUrlFromRow } from './photo.ts'

const parse = (...rows: unknown[]) => parseSduiPeopleSemanticFlight(readPageFlight(pageOf(...rows)))
function resultsOf(...rows: unknown[]) {
  const outcome = parse(...rows)
  // Throwing narrows the union to its results case and puts the actual status and detail into the
  // test report.
  if (outcome.status !== 'results') throw new Error(JSON.stringify(outcome))
  return outcome.results
}

test.each([
  ['a link to another profile', { action: link('/in/eve') }],
  ['a second member id', { action: link('/in/ada', 'ACoAAother') }],
  ['a link that is no profile', { triggers: [{ action: link('/company/acme') }] }],
  ['a link without a target', { action: link(null) }],
  ['a part that never arrived', { children: ['$L1', '$L1', '$L9'] }],
  ['no title', { action: link('/in/ada'), children: 'Ada' }],
])('a card with %s names nobody', (_, props) => {
  const unproven = card('ada', { memberId: 'ACoAAada', props })
  // An unproven card is dropped alone, and its neighbour still comes through. As the only card on
  // the page, it gives `cards_unparsed`, which keeps it apart from an empty search.
  expect(resultsOf(unproven, card('grace')).people.map(person => person.publicId)).toEqual(['grace'])
  expect(parse(unproven)).toEqual({ status: 'unrecognized', detail: 'cards_unparsed' })
})

test('a member id is kept only where it and the public id name each other alone', () => {
  // 'ada' claims two ids and so keeps neither. 'bob' and 'cy' claim ids that differ only in case,
  // so both lose theirs. 'dee' repeats one id on two cards and keeps it. The six cards hold four
  // public ids, hence four people.
  const cards = [
    ['ada', 'a'],
    ['ada', 'b'],
    ['bob', 'c'],
    ['cy', 'C'],
    ['dee', 'd'],
    ['dee', 'd'],
  ]
  const { people, relationshipSubjects } = resultsOf(
    ...cards.map(([id, key]) => card(id!, { memberId: `ACoAA${key}` })),
  )
  expect(people).toHaveLength(4)
  expect(relationshipSubjects).toEqual([{ candidatePublicId: 'dee', relationshipSubjectId: 'ACoAAd' }])
})

const bold = (name: string) => element('strong', { children: name })
/**
 * Makes one link with a trigger for each id, so two ids give a single name two targets that
 * disagree.
 */
const mutual = (name: string, ...ids: string[]) =>
  element('a', {
    triggers: ids.map(id => ({ action: link(`/in/${id}`, undefined, 'seeMutualConnections') })),
    children: bold(name),
  })

// Each case holds the section's children, the expected names with their public ids, and the
// expected count. The bold '3 others' is a count and not a name. The bold 'Y' has no link, so it
// helps the line to read correctly but is left out. 'Xena and Yuri' may be two people, so their
// shared link identifies neither. In the last two cases the line as a whole does not read as
// mutual-connection copy, so it names nobody.
test.each([
  [[mutual('X', 'x'), ', ', mutual('Y', 'y'), ' and 1,234 others are mutual connections'], { X: 'x', Y: 'y' }, 1234],
  [[mutual('X, Ph.D.', 'x'), ' & ', bold('3 others'), ' are mutual connections'], { 'X, Ph.D.': 'x' }, 3],
  [[mutual('X', 'x'), ' and ', bold('Y'), ' are mutual connections'], { X: 'x' }, undefined],
  [[mutual('X', 'x', 'z'), ' is a mutual connection'], { X: null }, undefined],
  [[mutual('Xena and Yuri', 'x'), ' are mutual connections'], { 'Xena and Yuri': null }, undefined],
  [['Ask ', mutual('X', 'x'), ' is a mutual connection'], {}, undefined],
  [[mutual('X', 'x'), ' follows this person'], {}, undefined],
])('mutual connections, case %#', (children, named, others) => {
  const section = element('p', { ...view('search-result-social-proof-insight'), children })
  const { people, othersCounts } = resultsOf(card('ada', { parts: [section] }))
  expect(people[0]?.mutualConnections).toEqual(Object.entries(named).map(([name, publicId]) => ({ name, publicId })))
  // A null count is not stored in the map, so a person without one gives undefined here.
  expect(othersCounts.get('ada')).toBe(others)
})

const HEADING = element('h2', { children: 'No results found' })
const EMPTY = [
  { paginationPageKey: 'search_srp_people_load_more', paginationPageSize: 10, paginationNeeded: true },
  HEADING,
  element('p', { textProps: { children: ['Try removing filters or rephrasing your search.'] } }),
  element('button', { buttonProps: { text: 'Edit search' } }),
  element('button', { buttonProps: { text: 'Remove all filters' } }),
]
const column = (children: unknown[]) => ({
  'data-testid': 'lazy-column',
  'data-component-type': 'LazyColumn',
  children,
})

// An empty second column has no pagination record and does no harm, but a second full one leaves
// no single column to judge. The paywall is tested before the empty layout, so it wins even where
// that layout is exact.
test.each([
  ['the exact layout', [column(EMPTY), column([])], 'empty'],
  ['the heading twice', [column([...EMPTY, HEADING])], 'no_cards'],
  ['a button missing', [column(EMPTY.slice(0, -1))], 'no_cards'],
  ['a link to a result', [column([...EMPTY, { action: link('/in/ada') }])], 'no_cards'],
  ['a second results column', [column(EMPTY), column(EMPTY)], 'no_cards'],
  ['the paywall', [column(EMPTY), view('search-paywall-people-drop-upsell')], 'search_capped'],
  ['no row', [], 'flight_empty'],
])('a page without people, with %s', (_, rows, verdict) => {
  const outcome = parse(...rows)
  expect(outcome.status === 'unrecognized' ? outcome.detail : outcome.status).toBe(verdict)
})

// The width of 20,000 is over the limit, so the rendition of 200 wins. Two addresses of the same
// largest size give no single answer. In the third case the root has no closing slash, so the
// suffix would extend the host name. The fourth host ends in the right letters but is not a
// subdomain.
test.each([
  ['https://media.licdn.com/', { small: 100, large: 200, absurd: 20_000 }, 'https://media.licdn.com/large'],
  ['https://media.licdn.com/', { one: 200, other: 200 }, null],
  ['https://media.licdn.com', { '.evil.example/a': 200 }, null],
  ['https://evillicdn.com/', { a: 200 }, null],
])('the photo under %s with %j is %s', (rootUrl, widths, photoUrl) => {
  const imageRenditions = Object.entries(widths).map(([suffixUrl, width]) => ({ suffixUrl, width, height: width }))
  const props = { shape: 'circle', height: '6x', width: '6x', 'aria-labelledby': 'name' }
  const image = element('img', { ...props, renderPayload: { rootUrl, imageRenditions } })
  expect(primaryPhotoUrlFromRow(image, 'name')).toBe(photoUrl)
  expect(primaryPhotoUrlFromRow(image, 'another name')).toBeNull()
})
