/*
 * Turns a wanted slice into work for `useRun`, which reports its progress and can repeat it. There
 * is no work while the scope or the slice is missing.
 */
import type { Acquisition } from '@zenqo/local-db/replication/slices/acquisition.ts'
import { useMemo } from 'react'
import { useDashboardScope } from '../dashboard-scope.ts'
import { idAcquisitions } from '../live-read/acquisition-descriptors.ts'
import { followAcquisition } from '../live-read/follow-acquisition.ts'
import { useRun, type Work } from '../live-read/use-run.ts'
import { useStable } from '../live-read/use-stable.ts'

/** Has a slice read into the mirror for a view without a query of its own; when `progressive`, to its last page. */
export function useIdentityAcquisition(table: string, acquisition: Acquisition | null, progressive = false) {
  const scope = useDashboardScope()
  // Compared by its JSON, so a caller may pass a new but equal object at each render without
  // starting the work again.
  const wanted = useStable(JSON.stringify(acquisition), acquisition)
  const work = useMemo((): Work<void> | null => {
    if (!scope || !wanted) return null
    return async (db, signal) => {
      const slices =
        wanted.kind === 'ids' ? idAcquisitions(table, wanted.ids.map(String)) : [{ table, acquisition: wanted }]
      // One after another: a slice that fails ends the loop, and the ones after it aren't asked
      // for.
      for (const slice of slices) await followAcquisition(db, slice, signal, progressive)
    }
  }, [scope, wanted, table, progressive])
  const { isLoading, error, retry } = useRun(work)
  // Without a scope no work runs yet, but a wanted slice still counts as loading, so a view
  // doesn't take the mirror for complete.
  return { loading: wanted !== null && (isLoading || !scope), error, retry }
}
