export const MAIL_WINDOW_SIZE = 120
export const MAIL_WINDOW_STEP = 60
/** Rows kept above the topmost visible one. */
const LEAD = 20

/** The part of a list that is read. */
export interface WindowBounds {
  start: number
  size: number
}

export const FIRST_WINDOW: WindowBounds = { start: 0, size: MAIL_WINDOW_SIZE }

/** The window for when the row at `index` is the topmost visible one. With `kept`, it also has all rows of that window. */
export function windowAt(index: number, kept?: WindowBounds): WindowBounds {
  const start = Math.max(0, Math.floor((index - LEAD) / MAIL_WINDOW_STEP) * MAIL_WINDOW_STEP)
  if (!kept) return { start, size: MAIL_WINDOW_SIZE }
  const first = Math.min(start, kept.start)
  return { start: first, size: Math.max(start + MAIL_WINDOW_SIZE, kept.start + kept.size) - first }
}

/**
 * The list's length. Counting is a query of its own, so that rows never wait for it; while it lags behind, the
 * page itself is the better witness.
 */
export function windowTotal(offset: number, pageLength: number, count: number | undefined): number {
  if (pageLength >= MAIL_WINDOW_SIZE) return Math.max(offset + pageLength, count ?? 0)
  return pageLength > 0 ? offset + pageLength : Math.min(offset, count ?? 0)
}
