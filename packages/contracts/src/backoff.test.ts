/*
 * Pins both ends of the random spread by fixing the random number at 0 and at 1.
 */
import { expect, test } from 'vitest'
import { backoffMs } from './backoff.ts'

// Attempt 3 gives 1000 × 8 = 8000, a quarter less or more. For 5000 the power overflows to
// Infinity, and the cap still applies.
test.each([
  [-3, 750, 1250],
  [0, 750, 1250],
  [3, 6000, 10_000],
  [10, 45_000, 75_000],
  [5000, 45_000, 75_000],
])('attempt %i waits %i to %i ms', (attempt, shortest, longest) => {
  expect(backoffMs(attempt, 1000, 60_000, () => 0)).toBe(shortest)
  expect(backoffMs(attempt, 1000, 60_000, () => 1)).toBe(longest)
})
