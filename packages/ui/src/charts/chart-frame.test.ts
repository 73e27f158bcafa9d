/*
 * Pins down the arithmetic behind a chart: which round ticks span a range of values, and where
 * dated points and month labels land. The frames are 450 by 190, so the plot's right edge is at
 * 450 - 48 = 402.
 */
import { expect, test } from 'vitest'
import { chartFrame, LEFT } from './chart-frame.ts'
import { niceTicks } from './nice-ticks.ts'

// From 1200 to 1350 the span is 150 and half of it 75; the next round step is 100, hence 1200 to
// 1400.
test.each([
  [1200, 1350, [1200, 1300, 1400]],
  [3, 7, [2, 4, 6, 8]],
  [0, 10, [0, 5, 10]],
  [980, 1010, [900, 1000, 1100]],
  [0, 0, [0, 1]],
  [100, 100, [100, 105]],
])('The ticks from %d to %d', (min, max, ticks) => {
  expect(niceTicks(min, max)).toEqual(ticks)
})

test('A short history starts part-way across a longer domain, in UTC days, without its unreadable points', () => {
  const frame = chartFrame(
    [
      { on: '2026-03-05T23:30:00-02:00', value: 20 },
      { on: 'soon', value: 5 },
      { on: '2026-02-23', value: 10 },
      { on: '2026-03-01', value: Number.NaN },
    ],
    450,
    190,
    20,
  )!
  // Twenty days before 5 March is 13 February, so 23 February stands halfway. The first text would
  // be 6 March in UTC, but its written date counts.
  expect(frame.points.map(({ time, x }) => [new Date(time).toISOString().slice(0, 10), x])).toEqual([
    ['2026-02-23', (LEFT + 402) / 2],
    ['2026-03-05', 402],
  ])
  expect(frame.months.map(month => month.label)).toEqual(['1 Mar'])
})

test('One point stands at the right edge, none gives no chart', () => {
  const frame = chartFrame([{ on: '2026-03-05', value: 7 }], 450, 190)!
  expect(frame.points[0]?.x).toBe(402)
  expect(frame.months).toEqual([])
  expect(chartFrame([{ on: '', value: 7 }], 450, 190)).toBe(null)
})
