import { expect, test } from 'vitest'
import { formatFireLabel } from './fire-label.ts'

test.each([
  ['2026-01-05T23:30+09:00', 'today at 11:30 PM'],
  ['2026-01-06T00:15+09:00', 'tomorrow at 12:15 AM'],
  ['2026-01-12T09:05+09:00', 'Mon, Jan 12 at 9:05 AM'],
])('%s is %s in Tokyo', (at, label) => {
  expect(formatFireLabel(new Date(at), new Date('2026-01-05T09:00+09:00'), 'Asia/Tokyo')).toBe(label)
})
