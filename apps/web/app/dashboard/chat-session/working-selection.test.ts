/*
 * Checks two questions about a working selection: on which pages its context applies, and which
 * later selections keep it. One fixture is a feed item about Ann, the other an open network
 * profile of Ann, so both share a subject but differ in their page of origin.
 */
import { expect, test } from 'vitest'
import { uuidOf } from './testing/fixtures.ts'
import { deriveNetworkWorkingContext, retainWorkingSelection, workingContextForPath } from './working-selection.ts'

const ANN = uuidOf(1)
const feed = retainWorkingSelection(null, {
  kind: 'feed_event',
  id: uuidOf(3),
  meta: { destination: { kind: 'contact', id: ANN } },
})
const network = {
  context: deriveNetworkWorkingContext({ type: 'profile', contactId: ANN }, { 'network.active-tab': 'contacts' })!,
}

test.each([
  ['/dashboard/home', ['feed', 'network']],
  [`/dashboard/profile/${ANN.toUpperCase()}/`, ['feed', 'network']],
  ['/dashboard/feed', ['feed']],
  ['/dashboard/network', ['network']],
  [`/dashboard/companies/${ANN}`, []],
  [`/dashboard/profile/${uuidOf(2)}`, []],
])('on %s these contexts apply: %j', (path, kinds) => {
  // A selection that doesn't apply adds nothing to the list, so `[]` means that neither does. The
  // upper-case id in one path shows that case is ignored.
  expect([feed, network].flatMap(selection => workingContextForPath(selection, path)?.kind ?? [])).toEqual(kinds)
})

test.each([feed, network])('a selection is retained only while its person is selected (%#)', current => {
  expect(retainWorkingSelection(current, { kind: 'contact', id: ANN.toUpperCase() })).toBe(current)
  expect(retainWorkingSelection(current, { kind: 'contact', id: uuidOf(2) })).toBeNull()
  expect(retainWorkingSelection(current, { kind: 'feed_event', id: 'x' })).toBeNull()
})
