import { tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { followAcquisition } from '@zenqo/hooks/live-read/follow-acquisition.ts'
import { useRun, type Work } from '@zenqo/hooks/live-read/use-run.ts'
import { populateDirectory } from '@zenqo/local-db/replication/asking/populate-directory.ts'
import { useEffect, useMemo, useState } from 'react'
import { refreshSearch } from './search-session.ts'

const CURRENT = tableAcquisitions('tasks', 'feed_events')
const DIRECTORIES = ['contacts', 'user_companies', 'mail_threads', 'contact_lists', 'contact_list_members']

/** Each time is another one, and null until the first. */
export type Refreshed = object | null

/** Brings what is found up to date with the mirror. */
export function useRefreshedSearch(workspaceId: string): Refreshed {
  const refresh = useMemo(
    (): Work<object> => async db => {
      await refreshSearch(db, workspaceId)
      return {}
    },
    [workspaceId],
  )
  return useRun(refresh).result
}

/** Has what can be searched read into the mirror, and into memory, before anyone searches: once the window is idle. */
export function useFilledSearch(workspaceId: string): Refreshed {
  const isIdle = useIdle()
  const fill = useMemo(
    (): Work<object> => async (db, signal) => {
      await refreshSearch(db, workspaceId)
      for (const slice of CURRENT) await followAcquisition(db, slice, signal, true)
      for (const table of DIRECTORIES) await populateDirectory(db, table, { signal })
      await refreshSearch(db, workspaceId)
      return {}
    },
    [workspaceId],
  )
  return useRun(isIdle ? fill : null, { isWakeful: true }).result
}

function useIdle(): boolean {
  const [isIdle, setIdle] = useState(false)
  useEffect(() => {
    const waiting = requestIdleCallback(() => setIdle(true))
    return () => cancelIdleCallback(waiting)
  }, [])
  return isIdle
}
