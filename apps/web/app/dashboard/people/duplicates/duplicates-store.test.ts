import { expect, test, vi } from 'vitest'
import type { DuplicateItem } from './duplicate-items.ts'
import { createDuplicatesStore, reviewKey, type ReviewServer } from './duplicates-store.ts'

const candidates = [
  { id: 'ann', name: 'Ann' },
  { id: 'bob', name: 'Bob' },
]
const ITEM = {
  id: 'item',
  channel: 'email',
  identifier: 'a@b.example',
  revision: '3',
  candidates,
} as unknown as DuplicateItem

function setUp() {
  const ok = async () => ({ kind: 'ok' as const, result: { revision: '4' } })
  const server = {
    decide: vi.fn<ReviewServer['decide']>(ok),
    correct: vi.fn<ReviewServer['correct']>(ok),
    archive: vi.fn<ReviewServer['archive']>(ok),
  }
  const failures: string[] = []
  return { server, failures, store: createDuplicatesStore(server, kind => failures.push(kind)) }
}

test('a merge hides the row at once, blocks other decisions, and is undone once with the new revision', async () => {
  const { store, server } = setUp()
  store.pickCandidate('item', 'bob')
  const merging = store.decideDuplicate(ITEM, 'same')
  expect([...store.getState().hidden]).toEqual([reviewKey(ITEM)])
  await Promise.all([store.restoreArchived('eve'), merging])
  expect(server.archive).not.toHaveBeenCalled()
  expect(server.decide.mock.calls[0]![0]).toMatchObject({ contactId: 'bob', expectedClusterRevision: '3' })
  const { text, undo } = store.getState().status!
  expect(text).toBe('Merged into Bob.')

  await Promise.all([undo(), undo()])
  expect(server.correct.mock.calls).toMatchObject([[{ action: 'undo', expectedRevision: '4' }]])
  expect(store.getState()).toMatchObject({ hidden: new Set(), status: null })
})

test('a refused decision brings the row back and is reported', async () => {
  const { store, server, failures } = setUp()
  server.decide.mockResolvedValueOnce({ kind: 'conflict' })
  await store.decideDuplicate(ITEM, 'different')
  expect(store.getState()).toMatchObject({ hidden: new Set(), status: null, busy: false })
  expect(failures).toEqual(['conflict'])
})

test('a failed undo of an archive is reported and can be tried again', async () => {
  const { store, server, failures } = setUp()
  await store.decideDuplicate(ITEM, 'archive')
  server.archive.mockResolvedValueOnce({ kind: 'failed' })
  await store.getState().status!.undo()
  expect(failures).toEqual(['failed'])
  await store.getState().status!.undo()
  expect(server.archive).toHaveBeenLastCalledWith('ann', 'restore')
  expect(store.getState().hidden.size).toBe(0)
})
