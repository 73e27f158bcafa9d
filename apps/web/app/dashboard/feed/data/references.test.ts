/*
 * Checks how search keys are built and how the paged search treats its answers. In place of a
 * server, `search` hands out the given pages in turn, filled up with the right account and no
 * continuation, so each case states only what it changes.
 */
import { expect, test } from 'vitest'
import { referenceKeys, searchFeedReferences } from './references.ts'

const id = (number: number) => `00000000-0000-4000-8000-00000000000${number}`
const scope = { userId: id(8), workspaceId: id(9) }
const search = (...pages: object[]) =>
  searchFeedReferences([{ kind: 'occurrence', value: 'a' }], scope, async () => ({
    ...scope,
    next: null,
    ...pages.shift(),
  }))

test('keys are distinct, and a run needs a contact', () => {
  const event_data = { occurrenceId: 'a', enrichmentRunId: 'r' }
  // The row without a contact yields just the occurrence, and the two equal rows collapse into one
  // pair of keys.
  const rows = [null, id(1), id(1)].map(contact_id => ({ contact_id, event_data }))
  expect(referenceKeys([...rows, { contact_id: null, event_data: { occurrenceId: 'bad\n' } }])).toEqual([
    { kind: 'occurrence', value: 'a' },
    { kind: 'run', contactId: id(1), value: 'r' },
  ])
})

test('follows continuations', async () => {
  expect(await search({ ids: [id(1)], next: id(1) }, { ids: [id(2)] })).toEqual([id(1), id(2)])
})

// In order: falling ids, a continuation that isn't the page's last id, a page that repeats the one
// before, and an answer for another user.
test.each([
  [[{ ids: [id(2), id(1)] }], 'Invalid Feed reference continuation'],
  [[{ ids: [id(1), id(2)], next: id(1) }], 'Invalid Feed reference continuation'],
  [
    [
      { ids: [id(1)], next: id(1) },
      { ids: [id(1)], next: id(1) },
    ],
    'Invalid Feed reference continuation',
  ],
  [[{ ids: [], userId: id(1) }], 'Feed references changed account'],
])('refuses the pages %j', (pages, message) => expect(search(...pages)).rejects.toThrow(message))
