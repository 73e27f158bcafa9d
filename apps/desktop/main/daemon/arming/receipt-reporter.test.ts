import { err, ok } from '@zenqo/contracts/result.ts'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test, vi } from 'vitest'
import type { ServerCalls } from '../../server/server-calls.ts'
import { createMemoryStore } from '../../shell/storage/key-value-store.ts'
import { CLAIM_STATE_KEY, parseClaimState } from './claim-state.ts'
import { createCaptureReceiptReporter } from './receipt-reporter.ts'

const refused = (status: number, code: string | null = null) => err({ kind: 'refused' as const, status, code })

function start() {
  const time = createFakeTime()
  const store = createMemoryStore()
  const callNative = vi.fn<ServerCalls['callNative']>(async () => ok({}))
  const register = vi.fn(async () => {})
  const restart = () => createCaptureReceiptReporter({ callNative, register, store, time, devlog() {} })
  const posts = () =>
    callNative.mock.calls.map(([path, call]) => [path.split('/').at(-1), JSON.parse(call!.body!).claimSeq])
  return {
    time,
    callNative,
    register,
    restart,
    posts,
    state: async () => parseClaimState(await store.get(CLAIM_STATE_KEY)),
  }
}

test('sequence numbers grow within a millisecond, and after a restart with the clock set back', async () => {
  const { restart, time, posts } = start()
  const now = time.now()
  const reporter = restart()
  await Promise.all([reporter.report('armed'), reporter.report('retired')])
  time.jump(-60_000)
  await restart().report('armed')
  expect(posts()).toEqual([
    ['arm', now],
    ['disarm', now + 1],
    ['arm', now + 2],
  ])
})

test('an unbound device registers, tries three times, and owes the claim to the next flush', async () => {
  const { restart, time, callNative, register, posts, state } = start()
  callNative.mockResolvedValue(refused(403, 'device_unbound'))
  void restart().report('armed')
  await time.advance(500)
  expect([posts().length, register.mock.calls.length]).toEqual([3, 3])
  callNative.mockResolvedValue(ok({}))
  await restart().flush()
  expect(await state()).toMatchObject({ pending: null, armOutstanding: true })
})

test('a newer claim ends the retries of the one before it', async () => {
  const { restart, time, callNative, posts } = start()
  const reporter = restart()
  callNative.mockResolvedValueOnce(refused(503))
  void reporter.report('armed')
  await time.advance(100)
  await reporter.report('retired')
  await time.advance(1000)
  expect(posts().map(([path]) => path)).toEqual(['arm', 'disarm'])
})

test('a quit waits 1.2 s at most for its retirement, and sends none without an arm', async () => {
  const { restart, time, callNative, posts, state } = start()
  const reporter = restart()
  await reporter.drainForQuit()
  expect(posts()).toEqual([])
  await reporter.report('armed')
  callNative.mockReturnValue(new Promise(() => {}))
  await Promise.all([reporter.drainForQuit(), time.advance(1200)])
  expect((await state()).pending).toMatchObject({ claim: 'retired' })
})

test.each([
  ['not json', { hwm: 0, pending: null }],
  ['{"hwm":12,"pending":{"seq":40,"claim":"armed"}}', { hwm: 40, pending: { seq: 40 } }],
  ['{"hwm":12,"pending":{"seq":40,"claim":"done"}}', { hwm: 12, pending: null }],
])('the stored state %s is read for what it is worth', (text, state) => {
  expect(parseClaimState(text)).toMatchObject(state)
})
