import { expect, test, vi } from 'vitest'
import { createServerClock } from './server-clock.ts'
import { createFakeTime } from './testing/fake-time.ts'

const SERVER = 'https://zenqo.example'
const SERVER_MS = Date.UTC(2026, 5, 1, 12)

function start() {
  const time = createFakeTime()
  const clock = createServerClock({ serverOrigin: SERVER, wallNow: () => NaN, tick: time.monotonic })
  /** An answer that took so long, whose header said so many milliseconds past noon. */
  const answer = async (latencyMs: number, aheadMs = 0, url = `${SERVER}/api/x`) => {
    const requestedAt = time.monotonic()
    await time.advance(latencyMs)
    clock.observe(new Date(SERVER_MS + aheadMs).toUTCString(), url, requestedAt)
  }
  return { time, clock, answer }
}

test('the answer with the lowest latency sets the clock, which then runs by itself', async () => {
  const { time, clock, answer } = start()
  const changed = vi.fn()
  clock.subscribe(changed)
  expect(clock.now()).toBeNaN()
  await answer(120)
  expect(clock.now()).toBe(SERVER_MS + 60)
  await answer(120, 5000)
  await answer(200, 5000)
  expect(clock.now()).toBe(SERVER_MS + 60 + 320)
  await answer(80, 9000)
  expect(clock.now()).toBe(SERVER_MS + 9040)
  time.jump(1_000_000)
  await time.advance(1000)
  expect(clock.now()).toBe(SERVER_MS + 10_040)
  expect(changed).toHaveBeenCalledTimes(2)
  expect(clock.snapshot()).toBe(2)
})

test('a reset forgets the estimate and whatever was asked before it', async () => {
  const { time, clock, answer } = start()
  await answer(50)
  const requestedAt = time.monotonic()
  await time.advance(1)
  clock.reset()
  clock.observe(new Date(SERVER_MS).toUTCString(), SERVER, requestedAt)
  expect(clock.now()).toBeNaN()
  await answer(5000)
  expect(clock.now()).toBe(SERVER_MS + 2500)
})

test.each([
  ['no header', null, SERVER, 0],
  ['no date', 'soon', SERVER, 0],
  ['another origin', new Date(SERVER_MS).toUTCString(), 'https://www.zenqo.example', 0],
  ['no address', new Date(SERVER_MS).toUTCString(), '/api/x', 0],
  ['an answer before its question', new Date(SERVER_MS).toUTCString(), SERVER, 1],
])('%s gives no sample', (_, header, url, requestedAt) => {
  const { clock } = start()
  clock.observe(header, url, requestedAt)
  expect(clock.snapshot()).toBe(0)
})
