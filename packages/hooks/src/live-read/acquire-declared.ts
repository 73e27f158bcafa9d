/*
 * Requests the slices that a view declares and offers the progress as a small store. Subscribing
 * starts a run that follows all slices in parallel, and its outcome reaches the listener through
 * `settle`. The state outlives a subscription, whereas the abort signal and the running flag
 * belong to a single one.
 */
import type { Stop } from '@zenqo/contracts/time.ts'
import { asError } from '@zenqo/local-db/engine/as-error.ts'
import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import { requestAcquisition } from '@zenqo/local-db/replication/asking/request-acquisition.ts'
import { createBrowserDeliveryWake } from '@zenqo/local-db/replication/leading/delivery-wake.ts'
import type { Acquisition } from '@zenqo/local-db/replication/slices/acquisition.ts'
import { loadingPolicies } from '@zenqo/local-db/schema/loading-policies.ts'
import type { AcquisitionDescriptor } from './acquisition-descriptors.ts'

/** That all slices of a declaration have arrived. Each time is another one. */
export interface Completion {
  /** Names what was declared. */
  key: string
}

export type Acquiring =
  | { isLoading: true; error: null; completion: null }
  | { isLoading: false; error: null; completion: Completion }
  | { isLoading: false; error: Error; completion: null }

export const LOADING: Acquiring = { isLoading: true, error: null, completion: null }

/** Has slices read into the mirror while somebody listens, and again whenever the server may be reachable anew. */
export function acquireDeclared(db: AdmittedDb, declared: readonly AcquisitionDescriptor[], key: string) {
  let state = LOADING
  // Set by the latest `subscribe`; before the first one, `retry` does nothing.
  let run: (() => void) | null = null
  return {
    getState: () => state,
    retry: () => run?.(),
    subscribe(listener: () => void): Stop {
      const ending = new AbortController()
      const { signal } = ending
      let isRunning = false
      function settle(next: Acquiring) {
        // After unsubscribing, a late outcome neither changes the state nor calls the listener.
        if (signal.aborted) return
        state = next
        listener()
      }
      function acquire() {
        if (isRunning || signal.aborted) return
        isRunning = true
        settle(LOADING)
        // One failing slice is enough to settle the run with an error. With nothing declared, the
        // run completes without a request.
        Promise.all(declared.map(slice => follow(db, slice, signal)))
          .then(
            () => settle({ isLoading: false, error: null, completion: { key } }),
            cause => settle({ isLoading: false, error: asError(cause), completion: null }),
          )
          .finally(() => {
            isRunning = false
          })
      }
      run = acquire
      acquire()
      const wake = createBrowserDeliveryWake()
      const stopWaking = wake.onWake(() => wake.shouldRun() && acquire())
      return () => {
        ending.abort()
        stopWaking()
      }
    },
  }
}

const FOLLOWED: readonly Acquisition['kind'][] = ['current', 'window', 'history', 'related', 'lookup']

/** Page by page to the end, except for what is read as far as somebody scrolls. */
async function follow(db: AdmittedDb, { table, acquisition }: AcquisitionDescriptor, signal: AbortSignal) {
  const { kind } = acquisition
  // A `page` slice is followed only if the table's loading policy is `configuration`. Any other
  // page, or a kind that is not in FOLLOWED, ends after its first request.
  const isFollowed = FOLLOWED.includes(kind) || (kind === 'page' && loadingPolicies[table]?.kind === 'configuration')
  let page: Acquisition | null = acquisition
  // The signal is looked at between pages too, so no further page is requested once the subscriber
  // has gone.
  while (page && !signal.aborted) {
    const { next }: { next: Acquisition | null } = await requestAcquisition(db, table, page, { signal })
    page = isFollowed ? next : null
  }
}
