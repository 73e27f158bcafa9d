import { expect, test } from 'vitest'
import { createMemoryStore } from '../../shell/storage/key-value-store.ts'
import { createInstantClock } from '../testing/instant-clock.ts'
import { createFirstSyncAllowance } from './first-sync-allowance.ts'
import { createDaemonBudgetLanes } from './lanes.ts'

const HOUR_MS = 3_600_000
const DAY_MS = 24 * HOUR_MS

function start() {
  const store = createMemoryStore()
  const clock = createInstantClock()
  const restart = () => createDaemonBudgetLanes(store, clock)
  return { store, clock, restart, lanes: restart() }
}

async function drain(acquire: () => Promise<boolean>) {
  let granted = 0
  while (await acquire()) granted++
  return granted
}

test('enrichment leaves 50 of the day’s 800 reads to the sweep, also when asked for all at once', async () => {
  const { lanes, restart } = start()
  const grants = await Promise.all(Array.from({ length: 900 }, lanes.acquireEnrichmentRead))
  expect(grants.filter(Boolean)).toHaveLength(750)
  expect(await drain(restart().acquireSweepRead)).toBe(50)
})

test.each([
  [1, 400, 500],
  [5, 100, 125],
])('%i anomalies leave %i reads, and %i after any number of days', async (anomalies, today, later) => {
  const { lanes, clock } = start()
  for (let count = 0; count < anomalies; count++) await lanes.automation.recordAnomaly()
  expect(await drain(lanes.acquireSweepRead)).toBe(today)
  await clock.sleep(3 * DAY_MS)
  expect(await drain(lanes.acquireSweepRead)).toBe(later)
})

test('a challenge refuses the grants that wait, and lasts over days and restarts until it is cleared', async () => {
  const { lanes, clock, restart } = start()
  const waiting = lanes.acquireSweepRead()
  await lanes.automation.recordChallenge()
  expect(await waiting).toBe(false)

  await clock.sleep(2 * DAY_MS)
  const restarted = restart()
  expect(await restarted.automation.tryConsume('write')).toMatchObject({ error: { reason: 'challenge' } })
  await restarted.automation.clearChallenge()
  expect(await restarted.acquireSweepRead()).toBe(true)
})

test.each(['not json', '{"dayUtc":"2026-01-05","readsUsed":0,"writesUsed":0,"envelope":900}'])(
  'the corrupt budget %s grants nothing until tomorrow',
  async text => {
    const { lanes, store, clock } = start()
    await store.set('linkedin:budget', text)
    expect(await lanes.automation.tryConsume('read')).toMatchObject({ error: { reason: 'corrupt' } })
    expect(await lanes.acquireSweepRead()).toBe(false)
    await clock.sleep(DAY_MS)
    expect(await lanes.acquireSweepRead()).toBe(true)
  },
)

test('a read that cannot be counted is not granted', async () => {
  const { lanes, store } = start()
  store.set = () => Promise.reject(new Error('disk full'))
  expect(await lanes.automation.tryConsume('read')).toMatchObject({ error: { reason: 'store_error' } })
})

test('the pacer spaces the calls of all runs, and an anomaly stops only its own run', async () => {
  const { lanes, clock } = start()
  const [first, second] = [lanes.userPacer.beginRun(), lanes.userPacer.beginRun()]
  await Promise.all([first.tryConsume('read'), second.tryConsume('read')])
  await first.recordAnomaly()
  expect([(await first.tryConsume('read')).ok, (await second.tryConsume('read')).ok]).toEqual([false, true])
  expect(clock.sleeps).toEqual([800, 800])
})

test('the first-sync allowance slides over a day, and a block lasts one', async () => {
  const { store, clock } = start()
  const allowance = createFirstSyncAllowance({ store, now: clock.now, ceiling: 100 })
  expect(await drain(allowance.tryConsume)).toBe(100)
  await clock.sleep(30 * HOUR_MS)
  expect(await drain(allowance.tryConsume)).toBe(25)
  await allowance.block()
  await clock.sleep(DAY_MS - 1)
  expect(await allowance.tryConsume()).toBe(false)
  await clock.sleep(1)
  expect(await allowance.tryConsume()).toBe(true)
  // The clock is set back. The block that is over stays so, and one that has just begun goes on.
  await clock.sleep(-30 * DAY_MS)
  expect(await allowance.tryConsume()).toBe(true)
  await allowance.block()
  await clock.sleep(-1000)
  expect(await allowance.tryConsume()).toBe(false)
  await clock.sleep(DAY_MS)
  expect(await allowance.tryConsume()).toBe(true)
})
