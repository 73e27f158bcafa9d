/*
 * Drives a run on a fake clock with work that fails a chosen number of times, and counts the
 * calls.
 */
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test, vi } from 'vitest'
import { createRun } from './run.ts'

const HOUR_MS = 3_600_000

function startRun(failures: number) {
  const time = createFakeTime()
  // The counter falls with each call: given 2, the first two calls throw and the third returns
  // 'read'.
  const work = vi.fn(async () => {
    if (failures-- > 0) throw new Error('Refused')
    return 'read'
  })
  // This wake never calls back, so it can't be what repeats the work.
  const run = createRun(work, { shouldRun: () => true, onWake: () => () => {} }, time)
  return { time, work, run, stop: run.subscribe(() => {}) }
}

test('work that has failed is done again by itself, until it succeeds', async () => {
  const { time, work, run } = startRun(2)
  await time.advance(HOUR_MS)
  expect(run.getState()).toMatchObject({ error: null, result: 'read' })
  expect(work).toHaveBeenCalledTimes(3)
})

test('it is not done again once nobody listens', async () => {
  const { time, work, run, stop } = startRun(1)
  // The failure has to settle before `stop`, which would otherwise discard it.
  await vi.waitFor(() => expect(run.getState().error).not.toBeNull())
  stop()
  await time.advance(HOUR_MS)
  expect(work).toHaveBeenCalledOnce()
})
