/*
 * Fixes the clock and the zone to check that headings follow calendar days rather than elapsed
 * hours.
 */
import { expect, test } from 'vitest'
import { createFeedDateLabel } from './date-label.ts'

// 00:20 in Tokyo.
const NOW = Date.UTC(2026, 2, 9, 15, 20)
const label = createFeedDateLabel('Asia/Tokyo', () => NOW)

test.each([
  [0.1, 'Today'],
  [0.7, 'Yesterday'],
  [7 * 24, 'This week'],
  [7 * 24 + 1, 'This month'],
  [-24, 'This month'],
  [40 * 24, '2026'],
])('an item %d hours old stands under %s', (hours, expected) => {
  expect(label({ isPinned: false, timestamp: new Date(NOW - hours * 3_600_000) })).toContain(expected)
})

// The 29th has 23 hours in Berlin, so taking a fixed 24 hours from 00:30 on the 30th would land at
// 23:30 on the 28th.
test('in the night after summer time begins, the short day before is yesterday', () => {
  const label = createFeedDateLabel('Europe/Berlin', () => Date.parse('2026-03-30T00:30+02:00'))
  const headings = ['2026-03-29T12:00+02:00', '2026-03-28T12:00+01:00'].map(at =>
    label({ isPinned: false, timestamp: new Date(at) }),
  )
  expect(headings).toEqual(['Yesterday', 'This week'])
})
