/*
 * Wraps the filling of a directory as work for `useRun`, memoized so that only another scope,
 * table or `enabled` makes new work.
 */
import { populateDirectory } from '@zenqo/local-db/replication/asking/populate-directory.ts'
import { useMemo } from 'react'
import { useDashboardScope } from '../dashboard-scope.ts'
import { useRun, type Work } from '../live-read/use-run.ts'

/** Has a whole directory read into the mirror. Outside a dashboard it waits. */
export function useIdentityDirectory(table: string, enabled = true) {
  const scope = useDashboardScope()
  const work = useMemo(
    (): Work<void> | null => (enabled && scope ? (db, signal) => populateDirectory(db, table, { signal }) : null),
    [enabled, scope, table],
  )
  const { isLoading, error, retry } = useRun(work)
  // A missing scope counts as loading, as the work is still to come; a disabled directory never
  // does.
  return { loading: enabled && (isLoading || !scope), error, retry }
}
