import { type DeskAsk, deskAskSchema } from '@zenqo/contracts/chat/ask.ts'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
import { createAskToasts } from './ask-toasts.ts'

const NOW = 1_000_000
const BASE = deskAskSchema.parse({
  id: '0190a000-0000-7000-8000-000000000001',
  kind: 'send',
  state: 'open',
  accepts: ['session'],
  face: { kindLabel: 'Email', left: 'Not now', verb: 'Send' },
})
const ask = (id: string, fields: Partial<DeskAsk> = {}): DeskAsk => ({ ...BASE, id, ...fields })

async function setUp(open: DeskAsk[]) {
  const time = createFakeTime(NOW)
  const server = { open, single: null as DeskAsk | 'gone' | null }
  const store = createAskToasts({
    time,
    readOpenDeskAsks: async () => server.open,
    readDeskAsk: async () => server.single,
    answerDeskAsk: () => Promise.reject(new Error('The response was lost')),
    refreshAskComposer() {},
    hasComposer: () => true,
    isPageVisible: () => true,
    isChatOnScreen: () => false,
  })
  await store.refresh()
  const shown = () => `${store.getState().shown?.ask.id} ${store.getState().shown?.phase}`
  return { store, server, time, shown }
}

test('the newest live ask shows, until it expires or is edited', async () => {
  const older = ask('older', { openedAt: 1 })
  const { store, time, shown } = await setUp([
    ask('undated'),
    older,
    ask('newer', { openedAt: 2, expiresAt: NOW + 1000 }),
    ask('past its island', { openedAt: 3, islandUntil: NOW }),
    ask('on the phone', { openedAt: 4, origin: 'app', kind: 'linkedin_check' }),
  ])
  expect(shown()).toBe('newer asking')
  await time.advance(1020)
  expect(shown()).toBe('older asking')
  await store.edit(older, async () => {})
  expect(shown()).toBe('undated asking')
})

test.each([
  ['claimed', 'working'],
  ['done', 'done'],
  ['open', 'failed'],
] as const)('after a lost response, an ask that reads as %s shows as %s', async (state, phase) => {
  const { store, server, shown } = await setUp([ask('a')])
  server.single = ask('a', { state })
  await store.answer(ask('a'), 'approve')
  expect(shown()).toBe(`a ${phase}`)
})

test('a working ask that is gone stops hiding the others', async () => {
  const { store, server, shown } = await setUp([ask('b')])
  server.single = ask('a', { state: 'claimed' })
  await store.answer(ask('a'), 'approve')
  server.single = 'gone'
  await store.refresh()
  expect(shown()).toBe('b asking')
})
