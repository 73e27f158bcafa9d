/*
 * Checks that bar widths wrap around: of five, index 5 gives 112 and -6 gives 124.
 */
import { expect, test } from 'vitest'
import { placeholderWidth } from './placeholder-widths.ts'

test('The widths of a sequence repeat in both directions', () => {
  expect([0, 5, -1, -5, -6].map(index => placeholderWidth('inboxSender', index))).toEqual([112, 112, 124, 112, 124])
  expect(placeholderWidth('inboxTime', 7)).toBe(22)
})
