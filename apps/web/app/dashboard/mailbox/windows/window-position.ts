import { useCallback, useState } from 'react'
import { usePrimaryViewReady } from '../../navigation/primary-view.tsx'
import type { MailListState } from '../inbox-email.ts'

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

/** Where the window starts. Another key is another list, which starts at its top. */
export function useWindowPosition(key: string) {
  const [position, setPosition] = useState({ key, start: 0 })
  if (position.key !== key) setPosition({ key, start: 0 })
  const setStart = useCallback(
    (index: number) => {
      const start = windowStart(index)
      setPosition(last => (last.key === key && last.start === start ? last : { key, start }))
    },
    [key],
  )
  return { start: position.key === key ? position.start : 0, setStart }
}

export function useReportListReady({ isLoading, error, window }: MailListState): void {
  const withoutRows = error ? 'error' : 'empty'
  usePrimaryViewReady(!isLoading || error !== null, window.total > 0 ? 'content' : withoutRows)
}
