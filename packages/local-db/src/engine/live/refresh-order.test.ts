import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
import { createRefreshOrder } from './refresh-order.ts'

/** Returns when a query reads that takes `tookMs`, while a change comes every 100 ms for 15 seconds. */
async function readsDuring(tookMs: number) {
  const time = createFakeTime()
  const reads: number[] = []
  const query = createRefreshOrder(time).add(() => {
    reads.push(time.monotonic())
    const end = query.startRead()
    time.after(tookMs, end)
  }, true)
  for (let change = 0; change < 150; change++) {
    query.requestRefresh()
    await time.advance(100)
  }
  return reads
}

test('a slow query reads after each of the first changes, and then for a tenth of the time', async () => {
  const reads = await readsDuring(90)
  expect(reads[9]! - reads[0]!).toBe(900)
  expect(reads.length).toBeGreaterThan(20)
  expect(reads.length).toBeLessThan(35)
})

test('a quick query reads after every change', async () => {
  expect(await readsDuring(5)).toHaveLength(150)
})
