/*
 * Drives the store of ask toasts with a fake clock and a fake server, whose fields the tests
 * replace between steps. `setUp` does the first read. After that a test moves the store on by
 * refreshing, reconsidering or answering, or by advancing the clock, which fires the store's own
 * timers. Polling runs just in the tests that call `start`.
 */
import { type DeskAsk, deskAskSchema } from '@zenqo/contracts/chat/ask.ts'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
import type { AskInvite } from '../compose-sessions.ts'
import type { AskOutcome } from './desk-asks.ts'
import { createAskToasts } from './ask-toasts.ts'

const NOW = 1_000_000
const BASE = deskAskSchema.parse({
  id: '0190a000-0000-7000-8000-000000000001',
  kind: 'send',
  state: 'open',
  accepts: ['session'],
  face: { kindLabel: 'Email', left: 'Not now', verb: 'Send' },
})
/**
 * Fields are spread without another parse, so short ids such as "a" work whatever the schema asks
 * of an id.
 */
const ask = (id: string, fields: Partial<DeskAsk> = {}): DeskAsk => ({ ...BASE, id, ...fields })

async function setUp(open: DeskAsk[]) {
  const time = createFakeTime(NOW)
  // For `open` and `single`, null means that the read failed. That differs from an empty list and
  // from "gone", which are answers.
  const server = {
    open: open as DeskAsk[] | null,
    single: null as DeskAsk | 'gone' | null,
    invite: null as AskInvite | null,
    saveDrafts: async () => {},
    // Loses the response unless a test replaces it, so by default the store has to read `single`
    // to learn what happened.
    answer: (): Promise<AskOutcome> => Promise.reject(new Error('The response was lost')),
  }
  // The store looks at this set when it publishes, so a change needs `reconsider` or a read to
  // take effect.
  const composers = new Set<string>()
  const store = createAskToasts({
    time,
    readOpenDeskAsks: async () => server.open,
    readDeskAsk: async () => server.single,
    answerDeskAsk: () => server.answer(),
    askInvite: async () => server.invite,
    saveAskDrafts: () => server.saveDrafts(),
    refreshAskComposer() {},
    hasComposer: id => composers.has(id),
    isPageVisible: () => true,
    isChatOnScreen: () => false,
  })
  await store.refresh()
  // Gives "undefined undefined" when nothing is shown, so the tests check `shown` itself for null.
  const shown = () => `${store.getState().shown?.ask.id} ${store.getState().shown?.phase}`
  return { store, server, time, shown, composers }
}

test('the newest live ask shows, until it expires or is edited', async () => {
  const { store, time, shown, composers } = await setUp([
    ask('undated'),
    ask('older', { openedAt: 1 }),
    ask('newer', { openedAt: 2, expiresAt: NOW + 1000 }),
    ask('past its island', { openedAt: 3, islandUntil: NOW }),
    ask('on the phone', { openedAt: 4, origin: 'app', kind: 'linkedin_check' }),
  ])
  expect(shown()).toBe('newer asking')
  // The ask expires after 1000 ms, and the store wakes 20 ms later than the deadline. No polling
  // is needed for this.
  await time.advance(1020)
  expect(shown()).toBe('older asking')
  composers.add('older')
  store.reconsider()
  expect(shown()).toBe('undated asking')
  composers.add('undated')
  store.reconsider()
  expect(store.getState().shown).toBeNull()
})

test('an ask returns only as it is after its composer has closed', async () => {
  const { store, server, shown, composers } = await setUp([ask('a', { actionHash: 'old' })])
  composers.add('a')
  // Publishing while the composer exists is what marks the ask as edited. Without this step,
  // clearing the set would leave no trace of it.
  store.reconsider()
  composers.clear()
  // A failed read keeps the old list, which may be older than the edits, so the ask stays hidden.
  server.open = null
  await store.refresh()
  expect(store.getState().shown).toBeNull()
  server.open = [ask('a', { actionHash: 'new' })]
  await store.refresh()
  expect([shown(), store.getState().shown?.ask.actionHash]).toEqual(['a asking', 'new'])
})

test.each([
  ['done', 'a done'],
  ['failed', 'a failed'],
  ['dismissed', 'b asking'],
] as const)('an ask that was answered in its composer and ends as %s shows as "%s"', async (state, expected) => {
  const { store, server, time, shown, composers } = await setUp([ask('a', { openedAt: 1 }), ask('b')])
  const stop = store.start()
  composers.add('a')
  store.reconsider()
  // The ask has left the list, but its id stays marked as edited, so the store goes on asking what
  // became of it.
  server.open = [ask('b')]
  composers.clear()
  await store.refresh()
  expect(shown()).toBe('b asking')
  server.single = ask('a', { state })
  // One poll reads the result. By the next one, a result that was shown has made way for the other
  // ask.
  await time.advance(5000)
  expect(shown()).toBe(expected)
  await time.advance(5000)
  expect(shown()).toBe('b asking')
  stop()
})

test.each([
  ['claimed', 'working'],
  ['done', 'done'],
  ['open', 'failed'],
] as const)('after a lost response, an ask that reads as %s shows as %s', async (state, phase) => {
  const { store, server, shown } = await setUp([ask('a')])
  // "Open" means that the lost approval was not carried out, hence `failed`. "Claimed" and "done"
  // show that it was taken.
  server.single = ask('a', { state })
  await store.answer(ask('a'), 'approve')
  expect(shown()).toBe(`a ${phase}`)
})

test('an invitation is not sent from its card once its start has passed, and the card says so until it is edited', async () => {
  const invite = ask('a', { actionHash: 'old', face: { ...BASE.face, canEditEvent: true } })
  const { store, server, shown } = await setUp([invite])
  // A start exactly at the present moment already counts as passed.
  const event = { startIso: new Date(NOW).toISOString() } as AskInvite['event']
  // The issue shows only while the card has the same `actionHash` as the refused invite, so both
  // begin as "old".
  server.invite = { askId: 'a', actionHash: 'old', nonce: '', event }
  await store.answer(invite, 'approve')
  expect([shown(), store.getState().issue]).toEqual(['a asking', 'The start has passed.'])
  server.open = [{ ...invite, actionHash: 'new' }]
  await store.refresh()
  expect([shown(), store.getState().issue]).toEqual(['a asking', null])
})

test('an approval waits for the newest text, and a card whose text has changed stays and says so', async () => {
  const { store, server, shown } = await setUp([ask('a', { actionHash: 'old' })])
  const states: unknown[] = []
  // Collects the phases in between too, since a brief "working" or "failed" would be missed by
  // looking at the end.
  store.subscribe(() => states.push(store.getState().shown?.phase))
  const approve = async () => {
    await store.answer(store.getState().shown!.ask, 'approve')
    return [shown(), store.getState().issue]
  }
  server.saveDrafts = () => Promise.reject(new Error('Not saved'))
  expect(await approve()).toEqual(['a asking', 'Not saved'])
  // Saving changes the ask on the server while the approval still carries the old hash, so the
  // answer comes back as changed.
  server.saveDrafts = async () => void (server.open = [ask('a', { actionHash: 'new' })])
  server.answer = async () => ({ status: 'failed', code: 'ASK_CHANGED', ask: server.open![0]! })
  expect(await approve()).toEqual(['a asking', 'This changed since you saw it.'])
  expect(new Set(states)).toEqual(new Set(['asking']))
})

test('an approval without a response is not reported as failed while its ask cannot be read', async () => {
  const { store, server, time, shown } = await setUp([ask('a'), ask('b')])
  const stop = store.start()
  server.open = null
  await store.answer(ask('a'), 'approve')
  // Twelve polls find neither the list nor the ask, which proves nothing about the approval.
  await time.advance(60_000)
  expect(shown()).toBe('a working')
  server.single = ask('a', { state: 'done' })
  await time.advance(5000)
  expect(shown()).toBe('a done')
  await time.advance(5000)
  server.single = null
  // Now the list can be read while the ask itself can't. The store drops the unconfirmed approval
  // and asks again.
  server.open = [ask('b'), ask('c')]
  await store.answer(ask('b'), 'approve')
  expect(shown()).toBe('b asking')
  stop()
})

test.each([
  ['cannot be read', 'a failed', null],
  ['was dismissed', 'b asking', ask('a', { state: 'dismissed' })],
])('after a lost "Not now", an ask that %s shows as %s', async (_, expected, single) => {
  const { store, server, shown } = await setUp([ask('a'), ask('b')])
  // Both reads change at once: the list no longer has the ask, so `single` alone decides.
  Object.assign(server, { single, open: [ask('b')] })
  await store.answer(ask('a'), 'not_now')
  expect(shown()).toBe(expected)
})

test('a working ask that is gone stops hiding the others', async () => {
  const { store, server, shown } = await setUp([ask('b')])
  // This ask is not in the list. It shows only because its answer was taken, and covers "b"
  // meanwhile.
  server.single = ask('a', { state: 'claimed' })
  await store.answer(ask('a'), 'approve')
  server.single = 'gone'
  await store.refresh()
  expect(shown()).toBe('b asking')
})
