/** A delay that doubles with each attempt, counted from 0, up to the cap. A quarter more or less keeps many apart. */
export function backoffMs(attempt: number, baseMs = 1000, capMs = 60_000, random: () => number = Math.random): number {
  const delayMs = Math.min(capMs, baseMs * 2 ** Math.max(0, attempt))
  return Math.floor(delayMs * (0.75 + random() / 2))
}
