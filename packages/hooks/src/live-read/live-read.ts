import { isSameJson } from '@zenqo/contracts/json.ts'
import type { Stop } from '@zenqo/contracts/time.ts'
import { asError } from '@zenqo/local-db/engine/as-error.ts'
import type { ExclusiveSection } from '@zenqo/local-db/engine/exclusive-section.ts'
import type { LiveQueryHandle } from '@zenqo/local-db/engine/live/live-subscription.ts'
import type { Completion } from './use-query-acquisitions.ts'
import type { Query } from './query.ts'
import { recordSubscription } from './record-subscription.ts'
import { hasLapsed, type Lease } from './use-lease.ts'

export interface LiveReadState<R> {
  /** Null before the first result. */
  rows: readonly R[] | null
  error: Error | null
  /** What had surely arrived when the rows were read. */
  includes: Completion | null
}

export interface LiveRead<R> {
  getState(): LiveReadState<R>
  /** Reads while there is a subscriber. */
  subscribe(listener: () => void): Stop
  /** Reads once more, unless what is shown was read after all this had arrived. */
  include(completion: Completion): Promise<void>
  refresh(): Promise<void>
}

export const NOTHING_READ = { rows: null, error: null, includes: null }

/**
 * Reads one query of a view live. `openings` opens one live query at a time: when the view changes its query quickly,
 * those in between are never opened.
 */
export function createLiveRead<R>(lease: Lease, { sql, params }: Query, openings: ExclusiveSection): LiveRead<R> {
  const { db } = lease
  let state: LiveReadState<R> = NOTHING_READ
  let handle: Promise<LiveQueryHandle | null> = Promise.resolve(null)
  let notify: (() => void) | null = null
  let results = 0
  /** The slices that have arrived last. */
  let arrived: Completion | null = null
  /** What had arrived when the live query was opened: its first result includes them. */
  let arrivedBeforeOpening: Completion | null = null

  function set(changes: Partial<LiveReadState<R>>) {
    // A lapse of the lease delivers an empty result and an error. Neither is to be shown.
    if (hasLapsed(lease)) return
    state = { ...state, ...changes }
    notify?.()
  }

  return {
    getState: () => state,

    subscribe(listener) {
      const record = recordSubscription({ sql, params })
      let isOver = false
      notify = listener
      const fail = (cause: unknown) => {
        if (!isOver) set({ error: asError(cause) })
      }
      const receive = (rows: R[]) => {
        if (isOver) return
        results += 1
        record.fired(rows.length)
        // A view reads again each time it is shown. Given the same array, it doesn't render the same items again.
        set({ rows: isSameJson(state.rows, rows) ? state.rows : rows, error: null })
      }
      handle = openings.run(async () => {
        if (isOver) return null
        arrivedBeforeOpening = arrived
        const opened = await db.live.query<R>(sql, params, receive, fail, { canLag: true })
        record.opened()
        return opened
      })
      handle.catch(fail)
      const opening = handle
      return () => {
        isOver = true
        notify = null
        record.ended()
        void opening.then(opened => opened?.unsubscribe()).catch(() => {})
      }
    },

    async include(completion) {
      arrived = completion
      try {
        const opening = handle
        const opened = await opening
        if (!opened || arrived !== completion) return
        if (arrivedBeforeOpening !== completion) {
          const before = results
          await opened.refresh()
          // A view that was hidden meanwhile got no result; it includes the slices when it is shown again.
          if (arrived !== completion || notify === null || handle !== opening) return
          if (results === before) throw new Error('The live query did not publish the acquired result')
        }
        set({ includes: completion })
      } catch (cause) {
        set({ error: asError(cause) })
      }
    },

    refresh: async () => (await handle)?.refresh(),
  }
}
