import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useRun, type Work } from '@zenqo/hooks/live-read/use-run.ts'
import { useMemo, useState } from 'react'
import { useIsForegroundDone } from '../../../window/startup-session.tsx'

/**
 * Whether the database has had all people in memory since the start. They are read for the search in small pieces, once
 * the first screen is there. One query that fetches a hundred thousand from the disk keeps all others waiting for seconds.
 */
export function useArePeopleRead(): boolean {
  const workspaceId = useDashboardScope()?.workspaceId
  const isForegroundDone = useIsForegroundDone()
  const [areRead, setRead] = useState(false)
  const work = useMemo((): Work<void> | null => {
    if (!workspaceId || !isForegroundDone || areRead) return null
    return async db => {
      const [{ searchSession }, { searchedPeople }] = await Promise.all([
        import('../../search/search-session.ts'),
        import('../../search/searched-tables.ts'),
      ])
      await searchSession(db, workspaceId).refresh([searchedPeople])
    }
  }, [workspaceId, isForegroundDone, areRead])
  const { isLoading } = useRun(work)
  // After a failure too: the count then takes its time.
  if (work && !isLoading) setRead(true)
  return areRead
}
