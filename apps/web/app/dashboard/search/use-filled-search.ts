import { tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { followAcquisition } from '@zenqo/hooks/live-read/follow-acquisition.ts'
import { useRun, type Work } from '@zenqo/hooks/live-read/use-run.ts'
import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import { populateDirectory } from '@zenqo/local-db/replication/asking/populate-directory.ts'
import { useEffect, useMemo, useState } from 'react'
import { searchSession } from './search-session.ts'

/** Has what can be searched read into the mirror, and into memory, before anyone searches: once the window is idle. */
export function useFilledSearch(workspaceId: string): void {
  const fill = useMemo(
    (): Work<void> => async (db, signal) => {
      await searchSession(db, workspaceId).refresh()
      // Side by side, so that a few notes don't wait for a hundred thousand mails.
      await Promise.all([acquireLarge(db, signal), acquireSmall(db, signal)])
      await searchSession(db, workspaceId).refresh()
    },
    [workspaceId],
  )
  useRun(useIdle() ? fill : null, { isWakeful: true })
}

async function acquireLarge(db: AdmittedDb, signal: AbortSignal) {
  for (const table of ['contacts', 'mail_threads']) await populateDirectory(db, table, { signal })
}

async function acquireSmall(db: AdmittedDb, signal: AbortSignal) {
  for (const slice of tableAcquisitions('tasks', 'feed_events')) await followAcquisition(db, slice, signal, true)
  // Screens read notes person by person. A search needs all of them.
  for (const table of ['user_companies', 'contact_lists', 'contact_notes', 'contact_list_members']) {
    await populateDirectory(db, table, { signal })
  }
  await followAcquisition(db, { table: 'tasks', acquisition: { kind: 'history' } }, signal, true)
}

function useIdle(): boolean {
  const [isIdle, setIdle] = useState(false)
  useEffect(() => {
    const waiting = requestIdleCallback(() => setIdle(true))
    return () => cancelIdleCallback(waiting)
  }, [])
  return isIdle
}
