import { expect, test, vi } from 'vitest'
import { API_ORIGIN, API_WWW_ORIGIN } from './deployment.ts'
import { createServerClock } from './server-clock.ts'
import { createFakeTime } from './testing/fake-time.ts'

const NOON = Date.UTC(2026, 5, 1, 12)

function start() {
  const time = createFakeTime()
  const clock = createServerClock({ wallNow: () => NaN, tick: time.monotonic })
  /** An answer that took so long, whose header said so many milliseconds past noon. */
  const answer = async (latencyMs: number, aheadMs = 0, url = `${API_ORIGIN}/api/x`) => {
    const requestedAt = time.monotonic()
    await time.advance(latencyMs)
    clock.observe(new Date(NOON + aheadMs).toUTCString(), url, requestedAt)
  }
  return { time, clock, answer }
}

test('the answer with the lowest latency sets the clock, which then runs by itself', async () => {
  const { time, clock, answer } = start()
  const changed = vi.fn()
  clock.subscribe(changed)
  expect(clock.now()).toBeNaN()
  await answer(120)
  expect(clock.now()).toBe(NOON + 60)
  await answer(120, 5000)
  await answer(200, 5000)
  expect(clock.now()).toBe(NOON + 60 + 320)
  await answer(80, 9000)
  expect(clock.now()).toBe(NOON + 9040)
  time.jump(1_000_000)
  await time.advance(1000)
  expect(clock.now()).toBe(NOON + 10_040)
  expect(changed).toHaveBeenCalledTimes(2)
  expect(clock.snapshot()).toBe(2)
})

test('a reset forgets the estimate and whatever was asked before it', async () => {
  const { time, clock, answer } = start()
  await answer(50)
  const requestedAt = time.monotonic()
  await time.advance(1)
  clock.reset()
  clock.observe(new Date(NOON).toUTCString(), API_ORIGIN, requestedAt)
  expect(clock.now()).toBeNaN()
  await answer(5000)
  expect(clock.now()).toBe(NOON + 2500)
})

test.each([
  ['no header', null, API_ORIGIN, 0],
  ['no date', 'soon', API_ORIGIN, 0],
  ['another origin', new Date(NOON).toUTCString(), API_WWW_ORIGIN, 0],
  ['no address', new Date(NOON).toUTCString(), '/api/x', 0],
  ['an answer before its question', new Date(NOON).toUTCString(), API_ORIGIN, 1],
])('%s gives no sample', (_, header, url, requestedAt) => {
  const { clock } = start()
  clock.observe(header, url, requestedAt)
  expect(clock.snapshot()).toBe(0)
})
