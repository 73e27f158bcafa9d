import { sleep, type Time } from '@zenqo/contracts/time.ts'

/** What paced work needs of time and chance. */
export interface PacingClock {
  /** Milliseconds since the Unix epoch. */
  now(): number
  /** For what is only in memory: the wall clock can be corrected by days. */
  monotonic(): number
  sleep(ms: number): Promise<void>
  /** In [0, 1). */
  random(): number
}

export interface DelayRange {
  minDelayMs: number
  maxDelayMs: number
}

export function createPacingClock(time: Time): PacingClock {
  return { now: time.now, monotonic: time.monotonic, sleep: ms => sleep(time, ms), random: Math.random }
}

export const randomDelay = (clock: PacingClock, { minDelayMs, maxDelayMs }: DelayRange) =>
  minDelayMs + clock.random() * (maxDelayMs - minDelayMs)
