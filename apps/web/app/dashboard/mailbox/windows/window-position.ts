import { useCallback, useState } from 'react'
import { usePrimaryViewReady } from '../../navigation/primary-view.tsx'
import type { MailListState } from '../inbox-email.ts'
import { FIRST_WINDOW, windowAt } from './window-bounds.ts'

/** Which window of a list is read. Another key is another list, which starts at its top. */
export function useWindowPosition(key: string) {
  const [position, setPosition] = useState({ key, bounds: FIRST_WINDOW })
  if (position.key !== key) setPosition({ key, bounds: FIRST_WINDOW })
  const setStart = useCallback(
    (index: number, keepsRows = false) =>
      setPosition(last => {
        const { start, size } = last.bounds
        const bounds = windowAt(index, keepsRows && last.key === key ? last.bounds : undefined)
        return last.key === key && bounds.start === start && bounds.size === size ? last : { key, bounds }
      }),
    [key],
  )
  return { bounds: position.key === key ? position.bounds : FIRST_WINDOW, setStart }
}

export function useReportListReady({ isLoading, error, window }: MailListState): void {
  const withoutRows = error ? 'error' : 'empty'
  usePrimaryViewReady(!isLoading || error !== null, window.total > 0 ? 'content' : withoutRows)
}
