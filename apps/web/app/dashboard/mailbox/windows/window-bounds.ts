export const MAIL_WINDOW_SIZE = 120
export const MAIL_WINDOW_STEP = 60
/** Rows kept above the topmost visible one. */
const LEAD = 20

export const windowStart = (index: number) =>
  Math.max(0, Math.floor((index - LEAD) / MAIL_WINDOW_STEP) * MAIL_WINDOW_STEP)

/**
 * The list's length. Counting is a query of its own, so that rows never wait for it; while it lags behind, the
 * page itself is the better witness.
 */
export function windowTotal(offset: number, pageLength: number, count: number | undefined): number {
  if (pageLength === MAIL_WINDOW_SIZE) return Math.max(offset + pageLength, count ?? 0)
  return pageLength > 0 ? offset + pageLength : Math.min(offset, count ?? 0)
}
