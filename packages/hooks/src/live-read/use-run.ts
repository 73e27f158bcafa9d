import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import { createBrowserDeliveryWake } from '@zenqo/local-db/replication/leading/delivery-wake.ts'
import { useMemo, useSyncExternalStore } from 'react'
import { createRun, WAITING } from './run.ts'
import { useIsAwaited } from './use-is-awaited.ts'
import { useLease } from './use-lease.ts'

export type Work<T> = (db: AdmittedDb, signal: AbortSignal) => Promise<T>

/**
 * Has work done while the view is there, as soon as the database can be read, and again under each new lease. Another
 * function is other work; null is none. With `isWakeful`, it is done again whenever the server may be reachable again.
 */
export function useRun<T>(work: Work<T> | null, { isWakeful = false } = {}) {
  const { lease, canRead } = useLease()
  const run = useMemo(() => {
    if (!work || !canRead || !lease) return WAITING
    return createRun(signal => work(lease.db, signal), isWakeful ? createBrowserDeliveryWake() : undefined)
  }, [work, canRead, lease, isWakeful])
  const { isLoading, error, result } = useSyncExternalStore(run.subscribe, run.getState)
  const isAwaited = useIsAwaited(work, !isLoading && !error)
  return {
    isLoading: work !== null && isLoading && isAwaited,
    /** Also while it is done again under a new lease. */
    isRunning: work !== null && isLoading,
    error,
    result,
    retry: run.retry,
  }
}
