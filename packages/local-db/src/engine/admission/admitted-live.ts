/*
 * Runs each live query with an access flag beside its rows and lets rows through only while the
 * fence is active and still in the epoch in which the query began. Results arrive at `receive`,
 * which delivers them, reports a failure or tells the fence of a revocation; the fence's
 * retirement arrives at `retire`.
 */
import { asError } from '../as-error.ts'
import type { Row } from '../engine.ts'
import type { LiveReadOptions } from '../live/live-query-session.ts'
import type { LocalDb } from '../local-db.ts'
import { type AdmissionFence, AdmissionFailure, type RetiredState } from './admission-fence.ts'
import { admittedLiveQuery, admittedLiveRows, type AdmittedRow } from './admitted-live-query.ts'

/**
 * Live queries under a fence. Each adds itself to `retirements`, whose members are notified of the fence's retirement: it then
 * delivers no rows, reports the failure, and doesn't come back.
 */
export function createAdmittedLive(
  live: LocalDb['live'],
  fence: AdmissionFence,
  retirements: Set<(state: RetiredState) => void>,
): LocalDb['live'] {
  return {
    async query<R = Row>(
      sql: string,
      params: readonly unknown[] | null | undefined,
      callback: (rows: R[]) => void,
      onError: (error: Error) => void = () => {},
      options?: LiveReadOptions,
    ) {
      const stamp = fence.capture()
      const admitted = admittedLiveQuery(sql, params ?? [], fence.admission)
      let active = true

      function deliver(rows: R[]) {
        try {
          callback(rows)
        } catch (error) {
          onError(asError(error))
        }
      }
      function retire(state: RetiredState) {
        deliver([])
        onError(new AdmissionFailure(state))
      }
      function receive(rows: AdmittedRow<R>[]) {
        if (!active) return
        // A permitted but empty result still brings one flagged row, so no rows at all counts as
        // no access. The length is tested because `every` is true for an empty array.
        const hasAccess = rows.length > 0 && rows.every(row => row.__zenqo_admitted === true)
        if (!hasAccess) return fence.observeFailure('membership_revoked')
        // The epoch matters after a renewal: the fence is active again, but this query's stamp is
        // old and it must stay ended.
        if (fence.accessState === 'active' && fence.epoch === stamp) deliver(admittedLiveRows(rows))
        else onError(new AdmissionFailure(fence.accessState))
      }

      // Added before the query is awaited, so a retirement during opening is not missed; a failed
      // opening takes it out again.
      retirements.add(retire)
      const handle = await live.query(admitted.sql, admitted.params, receive, onError, options).catch(error => {
        retirements.delete(retire)
        throw error
      })
      return {
        async refresh() {
          if (!active) return
          fence.assert(stamp)
          await handle.refresh()
          fence.assert(stamp)
        },
        unsubscribe() {
          // Set before the handle is released, so a result already on its way is ignored.
          active = false
          retirements.delete(retire)
          return handle.unsubscribe()
        },
      }
    },
  }
}
