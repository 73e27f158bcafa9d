/*
 * Decides whether a page without people is a real empty result or a layout that is not understood.
 * `isCertifiedEmptyPeopleFlight` gathers the lazy columns from the rows, has each one inspected,
 * and takes the verdict of the single column that holds the people pagination record. That column
 * must be walked completely, hold no trace of a result, and show each fixed text exactly once, so
 * changed wording gives false and not a wrong "empty".
 */
import { type JsonRecord, member } from '../../parsing/json-values.ts'
import { onlyItem } from '../flight/actions.ts'
import type { FlightRows, RowsById } from '../flight/rows.ts'
import { type FlightElement, propsOf, semanticTextOf, walkSemanticTree } from '../flight/walks.ts'
import { isResultCard, primaryActionsOf } from './card.ts'

// A page without readable cards may just have a new layout. Only LinkedIn's own "no results" layout means nobody.

const EMPTY_RESULTS_HEADING = 'No results found'
const EMPTY_RESULTS_GUIDANCE = 'Try removing filters or rephrasing your search.'
const EMPTY_RESULTS_EDIT = 'Edit search'
const EMPTY_RESULTS_CLEAR = 'Remove all filters'
const PEOPLE_RESULTS_PAGE_KEY = 'search_srp_people_load_more'

export interface EmptyResultsInspection {
  peopleResultsRoot: boolean
  certified: boolean
}

const isLazyColumn = (record: JsonRecord) =>
  record['data-testid'] === 'lazy-column' && record['data-component-type'] === 'LazyColumn'

const isPeoplePagination = (record: JsonRecord) =>
  record.paginationPageKey === PEOPLE_RESULTS_PAGE_KEY &&
  record.paginationPageSize === 10 &&
  record.paginationNeeded === true

export function isCertifiedEmptyPeopleFlight({ rows, byId }: FlightRows): boolean {
  // The same column record can turn up in the walks of several rows when they refer to each other.
  // The set keeps it once, so it does not compete with itself below.
  const roots = new Set(rows.flatMap(({ value }) => walkSemanticTree(value, byId).records.filter(isLazyColumn)))
  const inspections = [...roots].map(root => inspectEmptyResultsRoot(root, byId))
  // Columns without the pagination record do not count. With no people column, or with two, there
  // is no single verdict and the answer is false.
  return onlyItem(inspections.filter(({ peopleResultsRoot }) => peopleResultsRoot))?.certified ?? false
}

export function inspectEmptyResultsRoot(root: JsonRecord, byId: RowsById): EmptyResultsInspection {
  const { records, elements, complete } = walkSemanticTree(root, byId)
  // `partOf` limits the comparison to one place in the element, so an outer element that merely
  // contains a button is not a second match for its text.
  const showsOnce = (text: string, partOf: (element: FlightElement) => unknown) =>
    elements.filter(element => semanticTextOf(partOf(element), byId) === text).length === 1
  const buttonText = (element: FlightElement) => member(propsOf(element), 'buttonProps', 'text')

  const peopleResultsRoot = records.some(isPeoplePagination)
  const certified =
    peopleResultsRoot &&
    complete &&
    !records.some(record => isResultCard(record) || primaryActionsOf(record).length > 0) &&
    showsOnce(EMPTY_RESULTS_HEADING, element => (element[1] === 'h2' ? element : null)) &&
    showsOnce(EMPTY_RESULTS_GUIDANCE, element => member(propsOf(element), 'textProps', 'children')) &&
    showsOnce(EMPTY_RESULTS_EDIT, buttonText) &&
    showsOnce(EMPTY_RESULTS_CLEAR, buttonText)
  return { peopleResultsRoot, certified }
}
