import { useCallback, useState } from 'react'
import { usePrimaryViewReady } from '../../navigation/primary-view.tsx'
import type { MailListState } from '../inbox-email.ts'
import { windowStart } from './window-bounds.ts'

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
