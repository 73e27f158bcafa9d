import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useEffect, useEffectEvent, useState } from 'react'
import { useAccountScope } from '../../connections/account-scope.ts'
import type { MailListState } from '../inbox-email.ts'
import { folderFrom, type FolderRow, mailboxTotalSql, mailboxWindowSql, type MailFolder } from './folder-queries.ts'
import { useMailAcquisition } from './use-mail-acquisition.ts'
import { MAIL_WINDOW_STEP, windowTotal } from './window-bounds.ts'
import { useReportListReady, useWindowPosition } from './window-position.ts'

/** A window of a folder under the selected account. Older pages are fetched as far as the window needs them. */
export function useMailboxWindow(folder: MailFolder): MailListState & { data: readonly FolderRow[] } {
  const accountId = useAccountScope()
  const key = `${folder}:${accountId}`
  const { bounds, setStart } = useWindowPosition(key)
  const { start, size } = bounds
  const acquisition = useMailAcquisition(folder)
  const page = useRows(scope => mailboxWindowSql(folderFrom(folder, accountId, scope), bounds), {
    window: { key, offset: start },
  })
  const [counted] = useRows(scope => mailboxTotalSql(folderFrom(folder, accountId, scope))).data
  const offset = page.windowOffset ?? 0
  const total = windowTotal(offset, page.data.length, counted?.total)

  const { hasMore, loading, loadedAt, loadMore } = acquisition
  // A page's receipt can arrive before the live query shows its rows; until it has read again, "empty" isn't known.
  const [readAfter, setReadAfter] = useState<number | null>(null)
  const readAgain = useEffectEvent((at: number) => page.refetch().finally(() => setReadAfter(at)))
  useEffect(() => {
    // A failed read is reported through `page.error`.
    if (loadedAt !== null) readAgain(loadedAt).catch(() => {})
  }, [loadedAt])
  const isCaughtUp = readAfter === loadedAt

  const isShort = !page.isLoading && offset === start && total < start + size - MAIL_WINDOW_STEP
  const needsPage = isShort && isCaughtUp && hasMore && !loading && !acquisition.error
  useEffect(() => {
    if (needsPage) loadMore()
  }, [needsPage, loadMore])

  const state = {
    data: page.data,
    isLoading: page.isLoading || (total === 0 && (hasMore || !isCaughtUp) && !acquisition.error),
    error: page.error ?? acquisition.error,
    retry() {
      void page.refetch()
      if (acquisition.error) loadMore()
    },
    window: { ...acquisition, offset, total, setStart },
  }
  useReportListReady(state)
  return state
}
