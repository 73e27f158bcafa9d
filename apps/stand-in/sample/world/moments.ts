export const MINUTE_MS = 60_000
export const HOUR_MS = 60 * MINUTE_MS
export const DAY_MS = 24 * HOUR_MS

const OPENS_AT_MS = 7 * HOUR_MS
/** How much of each day people write and meet in. Every day is one of work, so that today is never empty. */
export const WORKING_DAY_MS = 14 * HOUR_MS

/** Goes back by so much working time, so that nobody writes at night. */
export function workingMomentBefore(time: number, workingMs: number): number {
  const today = Math.min(Math.max((time % DAY_MS) - OPENS_AT_MS, 0), WORKING_DAY_MS)
  const moment = Math.floor(time / DAY_MS) * WORKING_DAY_MS + today - workingMs
  return Math.floor(moment / WORKING_DAY_MS) * DAY_MS + OPENS_AT_MS + (moment % WORKING_DAY_MS)
}

export const startOfDay = (time: number) => time - (time % DAY_MS)

export const asText = (time: number) => new Date(time).toISOString()
