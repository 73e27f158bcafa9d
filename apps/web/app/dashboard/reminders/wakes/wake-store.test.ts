import { TZDate } from '@date-fns/tz'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import type { WakeView } from '@zenqo/contracts/wakes.ts'
import { expect, test, vi } from 'vitest'
import { moveTargets } from './move-targets.ts'
import { createWakeStore, UNDO_MS } from './wake-store.ts'
import type { WakesApi } from './wakes-api.ts'

const wake = (id: string, at: string) => ({ id, at, local: '', completable: true }) as WakeView
const [first, second] = [wake('first', '2026-01-05T10:00Z'), wake('second', '2026-01-06T10:00Z')]

async function setUp() {
  const api = {
    list: vi.fn<WakesApi['list']>(async () => ({ wakes: [first, second] })),
    move: vi.fn<WakesApi['move']>(async (id, at) => ({ wake: wake(id, at.toISOString()) })),
    cancel: vi.fn<WakesApi['cancel']>(),
    complete: vi.fn<WakesApi['complete']>(async () => ({ completed: true })),
  }
  const said: string[] = []
  const undos: (() => void)[] = []
  const say = (message: string) => void said.push(message)
  const time = createFakeTime()
  const store = createWakeStore(
    api,
    { success: say, failure: say, undoable: (_, undo) => (undos.push(undo), () => {}) },
    time,
  )
  await store.load()
  return { api, said, undos, time, store, ids: () => store.getState().wakes.map(({ id }) => id) }
}

test('a list that the server could not give is asked for again, until the view goes', async () => {
  const { api, time, store } = await setUp()
  const controller = new AbortController()
  api.list.mockClear().mockRejectedValue(new Error('offline'))
  void store.loadWithRetries(controller.signal)
  await time.advance(15_000)
  expect(api.list).toHaveBeenCalledTimes(3)
  await time.advance(600_000)
  expect(api.list.mock.calls.length).toBeLessThan(20)
  controller.abort()
  api.list.mockClear()
  await time.advance(60_000)
  expect(api.list).not.toHaveBeenCalled()

  api.list.mockResolvedValue({ wakes: [second] })
  await store.loadWithRetries(new AbortController().signal)
  expect(api.list).toHaveBeenCalledOnce()
})

test('a completion is sent once after its undo window, and never after Undo', async () => {
  const { api, undos, time, store, ids } = await setUp()
  for (const each of [first, first, second]) store.complete(each)
  undos[1]!()
  await time.advance(UNDO_MS)
  expect(api.complete.mock.calls).toEqual([['first', false]])
  expect(ids()).toEqual(['second'])
})

test('a flush sends waiting completions at once, and a list read meanwhile does not bring them back', async () => {
  const { api, time, store, ids } = await setUp()
  api.complete.mockReturnValue(new Promise(() => {}))
  store.complete(first)
  store.flush()
  await store.load()
  await time.advance(UNDO_MS)
  expect(api.complete.mock.calls).toEqual([['first', true]])
  expect(ids()).toEqual(['second'])
})

const NOT_UPDATED = 'Could not update this reminder.'
test.for<[string, { listed: WakeView[] | null; shown: string[]; said: string[] }]>([
  ['is taken back and reported', { listed: [first, second], shown: ['first', 'second'], said: [NOT_UPDATED] }],
  ['counts when only its answer was lost', { listed: [second], shown: ['second'], said: [] }],
  ['is taken back when the list fails too', { listed: null, shown: ['first', 'second'], said: [NOT_UPDATED] }],
])('a completion that fails %s', async ([, { listed, shown, said }]) => {
  const wakes = await setUp()
  wakes.api.complete.mockRejectedValue(new Error('offline'))
  if (listed) wakes.api.list.mockResolvedValue({ wakes: listed })
  else wakes.api.list.mockRejectedValue(new Error('offline'))
  wakes.store.complete(first)
  await wakes.time.advance(UNDO_MS)
  await expect.poll(wakes.ids).toEqual(shown)
  expect(wakes.said).toEqual(said)
})

test.for([
  ['2026-01-07', []],
  ['2026-01-05T10:00Z', ["Couldn't move this reminder"]],
] as const)('a move without an answer leaves the wake at %s', async ([at, said]) => {
  const wakes = await setUp()
  wakes.api.move.mockRejectedValue(new Error('offline'))
  wakes.api.list.mockResolvedValue({ wakes: [second, wake('first', at)] })
  await wakes.store.move(first, new Date('2026-01-07'))
  expect(wakes.said).toEqual(said)
})

test('a move sorts the list again, and ignores another change while it runs', async () => {
  const { api, said, store, ids } = await setUp()
  await Promise.all([store.move(first, new Date('2026-01-07')), store.cancel(second)])
  expect(api.cancel).not.toHaveBeenCalled()
  expect([ids(), said]).toEqual([['second', 'first'], ['Moved']])
})

test.each([
  [4, 5],
  [5, 12],
  [10, 12],
])('on January %i, Monday is the %ith', (today, monday) => {
  const inTokyo = (day: number, hour: number) => new TZDate(2026, 0, day, hour, 'Asia/Tokyo')
  expect(moveTargets(inTokyo(today, 8), 'Asia/Tokyo')[2]!.at.getTime()).toBe(inTokyo(monday, 9).getTime())
})
