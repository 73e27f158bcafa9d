import { systemTime } from '@zenqo/contracts/time.ts'
import { useLease } from '@zenqo/hooks/live-read/use-lease.ts'
import { requestAcquisition } from '@zenqo/local-db/replication/asking/request-acquisition.ts'
import type { Acquisition } from '@zenqo/local-db/replication/slices/acquisition.ts'
import { useCallback, useEffect, useState } from 'react'
import type { MailFolder } from './folder-queries.ts'

interface Progress {
  folder: MailFolder
  /** The page to ask for next; null when the folder is complete. */
  next: Acquisition | null
  isRequested: boolean
  error: Error | null
  loadedAt: number | null
}

const start = (folder: MailFolder): Progress => ({
  folder,
  next: { kind: 'inbox', folder },
  isRequested: true,
  error: null,
  loadedAt: null,
})

/** Brings a folder into the mirror page by page, newest first. The first page is asked for at once. */
export function useMailAcquisition(folder: MailFolder) {
  const { lease, canRead } = useLease()
  const [progress, setProgress] = useState(() => start(folder))
  if (progress.folder !== folder) setProgress(start(folder))
  const { next, isRequested, error, loadedAt } = progress
  const db = canRead ? lease?.db : null

  useEffect(() => {
    if (!db || !next || !isRequested) return undefined
    const controller = new AbortController()
    const finish = (changes: Partial<Progress>) =>
      controller.signal.aborted || setProgress(last => ({ ...last, ...changes, isRequested: false }))
    requestAcquisition(db, 'mailbox_messages', next, { signal: controller.signal }).then(
      receipt => finish({ next: receipt.next, loadedAt: systemTime.now() }),
      (cause: unknown) => finish({ error: cause instanceof Error ? cause : new Error('Mail could not load') }),
    )
    return () => controller.abort()
  }, [db, next, isRequested])

  const loadMore = useCallback(
    () => setProgress(last => (last.next && !last.isRequested ? { ...last, isRequested: true, error: null } : last)),
    [],
  )
  return { hasMore: next !== null, loading: isRequested, error, loadedAt, loadMore }
}
