/*
 * Runs connectToOwner against a faked worker and real BroadcastChannels, with the test playing
 * both the worker and the owner. openWindow reports the worker as ready, learns the window's tab
 * id from its first announcement, and hands out announce and answer to act as an owner. The tests
 * then change owners and check the time limit, where calls are sent, and which answers count.
 */
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import { afterEach, expect, test, vi } from 'vitest'
import {
  type BroadcastMessage,
  broadcastChannelName,
  tabChannelName,
  type TabMessage,
  type WorkerMessage,
} from './messages.ts'
import { connectToOwner } from './owner-connection.ts'

const stops: (() => void)[] = []
afterEach(() => stops.splice(0).forEach(stop => stop()))

/** A window whose worker and owner are the test. */
async function openWindow() {
  const id = crypto.randomUUID()
  // The window announces itself many times a second, and that is left to real time.
  const limits = createFakeTime()
  // The 16 ms announcement timer runs on real time, while the 60,000 ms readiness limit moves only
  // when a test advances `limits`.
  const time: Time = {
    ...limits,
    after: (delayMs, work) => (delayMs < 1000 ? systemTime : limits).after(delayMs, work),
  }
  const worker = Object.assign(new EventTarget(), { postMessage: vi.fn(), terminate: vi.fn() })
  const onLeaderChange = vi.fn()
  const onNotification = vi.fn()
  const onFailure = vi.fn()
  const connection = connectToOwner({
    worker: worker as unknown as Worker,
    init: {},
    time,
    onLeaderChange,
    onNotification,
    onFailure,
  })
  const owner = new BroadcastChannel(broadcastChannelName(id))
  const tabId = new Promise<string>(resolve =>
    owner.addEventListener('message', ({ data }: MessageEvent<BroadcastMessage>) => {
      if (data.type === 'tab-here') resolve(data.id)
    }),
  )
  // This makes the connection open its channels and send 'tab-here', without which `await tabId`
  // would never end.
  worker.dispatchEvent(new MessageEvent<WorkerMessage>('message', { data: { type: 'ready', id } }))
  const tab = new BroadcastChannel(tabChannelName(await tabId))
  stops.push(
    connection.close,
    () => owner.close(),
    () => tab.close(),
  )
  return {
    connection,
    limits,
    worker,
    onLeaderChange,
    /** Resolves once the window has received it. */
    async announce(ownerId: string) {
      // Both messages go through one channel and arrive in order, so a seen notification proves
      // that 'leader-here' was handled first. Clearing the mock keeps an earlier notification from
      // ending the wait too soon.
      onNotification.mockClear()
      owner.postMessage({ type: 'leader-here', id, ownerId } satisfies BroadcastMessage)
      owner.postMessage({ type: 'notify', channel: 'after it', payload: '' } satisfies BroadcastMessage)
      await vi.waitFor(() => expect(onNotification).toHaveBeenCalled())
    },
    answer: (ownerId: string) => tab.postMessage({ type: 'connected', ownerId } satisfies TabMessage),
  }
}

test('waits a minute for an owner, and longer while that says that it is still opening', async () => {
  const { connection, limits, worker, announce } = await openWindow()
  const failed = vi.fn()
  connection.whenReady().catch(failed)
  // Three rounds add up to 165 seconds, yet nothing fails, because each announcement restarts the
  // 60 second limit with 5 seconds to spare.
  for (let i = 0; i < 3; i++) {
    await limits.advance(55_000)
    await announce('owner')
  }
  expect(failed).not.toHaveBeenCalled()
  await limits.advance(60_000)
  expect(failed).toHaveBeenCalledWith(expect.objectContaining({ code: 'LOCAL_DB_WORKER_INIT_TIMEOUT' }))
  expect(worker.terminate).toHaveBeenCalled()
})

test('a window whose own worker has ended unnoticed uses the next owner', async () => {
  const { connection, worker, announce, answer } = await openWindow()
  const receive = (data: WorkerMessage) => worker.dispatchEvent(new MessageEvent('message', { data }))
  receive({ type: 'leader-now', ownerId: 'own' })
  receive({ type: 'connected', ownerId: 'own' })
  expect(connection.isLeader).toBe(true)
  await announce('next')
  answer('next')
  await vi.waitFor(() => expect(connection.isReady).toBe(true))
  worker.postMessage.mockClear()
  // Nobody answers this call, so it stays pending until afterEach closes the connection and
  // rejects it. The empty catch keeps that from surfacing as an unhandled rejection.
  connection.call('_checkReady').catch(() => {})
  await new Promise(resolve => setTimeout(resolve))
  expect([connection.isLeader, worker.postMessage.mock.calls]).toEqual([false, []])
})

test('a late answer of an owner that has gone does not count', async () => {
  const { connection, announce, answer, onLeaderChange } = await openWindow()
  await announce('first')
  await announce('second')
  expect(onLeaderChange).toHaveBeenCalledTimes(2)
  answer('first')
  // That nothing happens can't be waited for, so the stale answer gets 50 ms of real time to
  // arrive.
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(connection.isReady).toBe(false)
  answer('second')
  await vi.waitFor(() => expect(connection.isReady).toBe(true))
})
