import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { createLogger } from '../../engine/logging/logger.ts'
import { createLater } from '../../engine/testing/later.ts'
import { type Election, electLeader } from './elect-leader.ts'

const elections: Election[] = []
afterEach(() => Promise.all(elections.splice(0).map(election => election.release())))

/** A window of one database. Its work as the leader ends when it's told to, unless it is stubborn. */
function openWindow(dbName: string, { isVisible = false, isStubborn = false, time = createFakeTime() } = {}) {
  let listener: (() => void) | null = null
  const works: { signal: AbortSignal; end: () => void }[] = []
  const election = electLeader({
    dbName,
    logger: createLogger({ destination: () => {} }),
    time,
    visibility: {
      visible: () => isVisible,
      onVisible(callback) {
        listener = callback
        return () => {}
      },
    },
    async onBecomeLeader(signal) {
      const { outcome, succeed } = createLater()
      works.push({ signal, end: succeed })
      if (!isStubborn) signal.addEventListener('abort', succeed)
      if (signal.aborted) succeed()
      await outcome
    },
  })
  elections.push(election)
  return {
    time,
    works,
    isLeader: election.isLeader,
    show() {
      isVisible = true
      listener?.()
    },
  }
}

test('of several windows the one that came into view last leads', async () => {
  const dbName = crypto.randomUUID()
  const [first, second, third] = [openWindow(dbName), openWindow(dbName), openWindow(dbName)]
  await vi.waitFor(() => expect(first.isLeader()).toBe(true))
  third.show()
  await vi.waitFor(() => expect(third.isLeader()).toBe(true))
  expect([first.isLeader(), second.isLeader()]).toEqual([false, false])
  first.show()
  await vi.waitFor(() => expect([first.isLeader(), third.isLeader()]).toEqual([true, false]))
  await elections[0]!.release()
  await vi.waitFor(() => expect(second.isLeader() || third.isLeader()).toBe(true))
})

test('a leader that does not wind up loses the lead, and one that does not answer sooner', async () => {
  const dbName = crypto.randomUUID()
  const leader = openWindow(dbName, { isStubborn: true })
  await vi.waitFor(() => expect(leader.isLeader()).toBe(true))
  const next = openWindow(dbName, { isVisible: true })
  await vi.waitFor(() => expect(leader.works[0]!.signal.aborted).toBe(true))
  await next.time.advance(29_000)
  expect(next.isLeader()).toBe(false)
  await next.time.advance(2000)
  await vi.waitFor(() => expect(next.isLeader()).toBe(true))
  leader.works[0]!.end()

  const silent = crypto.randomUUID()
  void navigator.locks.request(`zenqo:local-db:leader:${silent}`, () => new Promise(() => {})).catch(() => {})
  const claimant = openWindow(silent, { isVisible: true })
  await claimant.time.advance(5000)
  await vi.waitFor(() => expect(claimant.isLeader()).toBe(true))
})

test('work that ended by itself is begun again, each time later', async () => {
  const { works, time, isLeader } = openWindow(crypto.randomUUID(), { isStubborn: true })
  for (const [round, delayMs] of [1000, 2000, 4000].entries()) {
    await vi.waitFor(() => expect(works).toHaveLength(round + 1))
    works[round]!.end()
    await vi.waitFor(() => expect(isLeader()).toBe(false))
    await time.advance(delayMs - 1)
    expect(works).toHaveLength(round + 1)
    await time.advance(1)
  }
  await vi.waitFor(() => expect(works).toHaveLength(4))
  works[3]!.end()
})
