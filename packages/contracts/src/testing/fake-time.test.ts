import { expect, test } from 'vitest'
import { sleep } from '../time.ts'
import { createFakeTime } from './fake-time.ts'

test('timers run in the order in which they fall due, each at its own moment', async () => {
  const time = createFakeTime(1000)
  const seen: string[] = []
  const note = (name: string) => () => seen.push(`${name} ${time.now()}`)
  time.after(300, note('late'))
  time.every(100, note('tick'))
  time.after(50, () => time.after(75, note('nested')))
  time.after(10, note('never')).cancel()
  await time.advance(300)
  expect(seen).toEqual(['tick 1100', 'nested 1125', 'tick 1200', 'late 1300', 'tick 1300'])
})

test('a sleep ends with its signal', async () => {
  const time = createFakeTime()
  const stop = new AbortController()
  const asleep = sleep(time, 1000, stop.signal)
  stop.abort(new Error('enough'))
  await expect(asleep).rejects.toThrow('enough')
  expect(time.waiting).toBe(0)
})
