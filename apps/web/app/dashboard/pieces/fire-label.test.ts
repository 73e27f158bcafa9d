import { expect, test } from 'vitest'
import { formatFireLabel } from './fire-label.ts'

test.each([
  [new Date(2026, 0, 5, 23, 30), 'today at 11:30 PM'],
  [new Date(2026, 0, 6, 0, 15), 'tomorrow at 12:15 AM'],
  [new Date(2026, 0, 12, 9, 5), 'Mon, Jan 12 at 9:05 AM'],
])('%s is %s', (at, label) => {
  // Newer runtimes put a narrow space before AM and PM.
  expect(formatFireLabel(at, new Date(2026, 0, 5, 9)).replace(/\s/g, ' ')).toBe(label)
})
