import type { PacingClock } from '../pacing/clock.ts'

/** A clock whose sleeps end at once and move it forward. Chance always gives the middle. */
export function createInstantClock(startMs = Date.UTC(2026, 0, 5, 9)): PacingClock & { sleeps: number[] } {
  let now = startMs
  const sleeps: number[] = []
  return {
    sleeps,
    now: () => now,
    monotonic: () => now - startMs,
    random: () => 0.5,
    async sleep(ms) {
      if (ms > 0) sleeps.push(ms)
      now += ms
    },
  }
}
