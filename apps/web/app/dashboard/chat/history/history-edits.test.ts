import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test, vi } from 'vitest'
import { createHistoryEdits, HISTORY_UNDO_MS, withHistoryEdits } from './history-edits.ts'

function open(isAccepted: boolean) {
  const time = createFakeTime()
  const server = { remove: vi.fn(async (_id: string) => isAccepted), rename: async () => isAccepted }
  const edits = createHistoryEdits(server, time)
  /** Lists the rows "a", "b", … with these titles, and returns the titles shown. */
  function list(...titles: string[]) {
    const rows = titles.map((title, index) => ({ id: 'abc'[index]!, title }))
    edits.listed(rows)
    return withHistoryEdits(edits.getState(), rows, row => row.id).map(row => row.title)
  }
  list('A', 'B')
  return { time, edits, list, removed: () => server.remove.mock.calls.map(([id]) => id) }
}

test('a second delete sends the first at once, and only the second can be undone', async () => {
  const { time, edits, list, removed } = open(true)
  edits.remove('a')
  edits.remove('b')
  expect(list('A', 'B')).toEqual([])
  edits.undo()
  await time.advance(HISTORY_UNDO_MS)
  expect(removed()).toEqual(['a'])
  expect(list('A', 'B')).toEqual(['B'])
})

test('refused edits are taken back, with a notice that clears by itself', async () => {
  const { time, edits, list } = open(false)
  await edits.rename('b', 'New')
  edits.remove('a')
  await time.advance(HISTORY_UNDO_MS)
  expect([list('A', 'B'), edits.getState().failed]).toEqual([['A', 'B'], true])
  await time.advance(HISTORY_UNDO_MS)
  expect(edits.getState().failed).toBe(false)
})

test('an accepted title outlasts a stale list, and yields to a later rename elsewhere', async () => {
  const { edits, list } = open(true)
  await edits.rename('a', 'First')
  await edits.rename('a', 'Second')
  expect([list('A'), list('First'), list('Elsewhere'), list('A')]).toEqual([
    ['Second'],
    ['Second'],
    ['Elsewhere'],
    ['A'],
  ])
})
