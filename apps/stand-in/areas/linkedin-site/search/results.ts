/*
 * Renders a page of people search results as a streamed flight. The query selects the matches, the
 * page number cuts out a slice, and each member in it becomes a card. Rows must be added before
 * whatever refers to them, so the cards come first, then the column, and the root last.
 */
import type { Visit, VisitRoutes } from '../site.ts'
import { resultCard } from './card.ts'
import { searchMembers } from './filter.ts'
import { createFlight, element, flightPage, paragraph, view } from './flight.ts'

const PAGE_SIZE = 10
const PAYWALL_RESULTS = 3

/**
 * Closes the column on each page, also on the last one and when nothing was found.
 */
const PAGINATION = element('div', {
  paginationPageKey: 'search_srp_people_load_more',
  paginationPageSize: PAGE_SIZE,
  paginationNeeded: true,
})
const PAYWALL = element('div', { ...view('search-paywall-people-drop-upsell'), children: 'Unlock unlimited search' })
const NO_RESULTS = [
  element('h2', { children: 'No results found' }),
  paragraph('Try removing filters or rephrasing your search.'),
  element('button', { buttonProps: { text: 'Edit search' } }),
  element('button', { buttonProps: { text: 'Remove all filters' } }),
]

export const searchRoutes: VisitRoutes = {
  'GET /flagship-web/search/results/people/': resultsPage,
  'GET /search/results/people/': resultsPage,
}

function resultsPage({ url: { searchParams: query }, network, mood, now }: Visit): Response {
  const matches = searchMembers(query, network)
  // Pages count from 1, which is also the default: page 2 starts at index 10.
  const start = (Number(query.get('page') ?? 1) - 1) * PAGE_SIZE
  // The paywall cuts the matches before paging, so page 1 shows at most 3 cards and page 2 none.
  const shown = (mood === 'paywall' ? matches.slice(0, PAYWALL_RESULTS) : matches).slice(start, start + PAGE_SIZE)

  const flight = createFlight()
  const cards = shown.map(member => flight.row(resultCard(flight, member, network.mutualsOf(member), now)))
  // Counts all matches, also those that the paywall or the paging holds back.
  const total = element('h2', { children: `About ${matches.length.toLocaleString('en-US')} results` })
  // The paywall branch below doesn't use this, so an empty page there still shows the total and
  // the upsell.
  const results = cards.length > 0 ? [total, ...cards] : NO_RESULTS
  const column = element('div', {
    'data-testid': 'lazy-column',
    'data-component-type': 'LazyColumn',
    children: [...(mood === 'paywall' ? [total, ...cards, PAYWALL] : results), PAGINATION],
  })
  const root = element('main', { onAppear: { actions: [filterBarAction(query)] }, children: flight.row(column) })
  return flightPage('People', flight.finish(root))
}

/** Loads the filter bar, and so repeats the parameters that the search was run with. */
function filterBarAction(query: URLSearchParams) {
  // The order of the spread matters: the query's keywords replace the empty default, while
  // `vertical` and `navOnly` can't be overridden by the query.
  const payload = { keywords: '', ...Object.fromEntries(query), vertical: 'People', navOnly: false }
  return {
    $type: 'proto.sdui.actions.core.ReplaceComponent',
    value: {
      componentKey: '',
      key: { $type: 'proto.sdui.Key', value: { $case: 'id', id: 'SearchResults_SearchResultsFilterBar' } },
      content: {
        $case: 'asyncContent',
        asyncContent: {
          $type: 'proto.sdui.actions.core.AsyncComponentRequest',
          requestedArguments: { $type: 'proto.sdui.actions.requests.RequestedArguments', payload },
        },
      },
    },
  }
}
