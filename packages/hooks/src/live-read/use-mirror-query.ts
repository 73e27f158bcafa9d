import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { createExclusiveSection } from '@zenqo/local-db/engine/exclusive-section.ts'
import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import type { AcquisitionDescriptor } from './acquisition-descriptors.ts'
import { createLiveRead, type LiveReadState, NOTHING_READ } from './live-read.ts'
import { queryKey } from './query.ts'
import { useIsAwaited } from './use-is-awaited.ts'
import { useLease } from './use-lease.ts'
import { useQueryAcquisitions } from './use-query-acquisitions.ts'
import { useStable } from './use-stable.ts'

export interface MirrorQueryOptions<R, T> {
  /** Its parameters are $1, $2 and so on. */
  sql: string
  params?: readonly unknown[]
  /** Default: true. */
  enabled?: boolean
  /** The slices that the query needs. What the mirror lacks of them is asked for. */
  acquisitions?: readonly AcquisitionDescriptor[]
  /** The query reads a page of the list that `key` names. What is shown stays until the next page is there. */
  window?: { key: string; offset: number }
  /** Makes what is shown from each result. Default: the rows. */
  transform?: (rows: readonly R[]) => readonly T[]
  /** Whether there is nothing to see in it. Default: when it has no rows. */
  isEmpty?: (data: readonly T[]) => boolean
}

export interface MirrorQueryResult<T> {
  data: readonly T[]
  /** The offset of the page that `data` is. */
  windowOffset: number | null
  /** There is nothing to show, and it's too early to say that there is nothing. */
  isLoading: boolean
  /** Slices are on their way: more may follow. */
  isAcquiring: boolean
  /** Why `data` may be out of date. */
  error: Error | null
  /** Asks for the slices again, and reads once more. */
  refetch: () => Promise<void>
}

/** What a view shows, and where it comes from. It outlasts a lapse of the lease, so that the view does too. */
interface Shown<R, T> {
  db: AdmittedDb
  datasetKey: string
  state: LiveReadState<R>
  data: readonly T[]
  offset: number | null
  /** The latest declaration whose slices this or an earlier result includes. */
  includedKey: string | null
}

const NOTHING: readonly never[] = []
const IDLE = { getState: () => NOTHING_READ, subscribe: () => () => {}, include: null, refresh: async () => {} }

/** Reads the local database, again after every change of a table that the query reads, in whatever window. */
export function useMirrorQuery<R = Row, T = R>(options: MirrorQueryOptions<R, T>): MirrorQueryResult<T> {
  const { sql, params = NOTHING, enabled = true, acquisitions = NOTHING, window, isEmpty } = options
  const key = queryKey({ sql, params })
  const query = useStable(key, { sql, params })
  const datasetKey = window?.key ?? key
  const { lease, canRead } = useLease()
  const acquiring = useQueryAcquisitions(acquisitions, enabled)

  const [openings] = useState(createExclusiveSection)
  const read = useMemo(
    () => (enabled && canRead && lease ? createLiveRead<R>(lease, query, openings) : IDLE),
    [enabled, canRead, lease, query, openings],
  )
  const state: LiveReadState<R> = useSyncExternalStore(read.subscribe, read.getState)
  const { completion } = acquiring
  useEffect(() => {
    if (completion) void read.include?.(completion)
  }, [read, completion])

  const [kept, keep] = useState<Shown<R, T> | null>(null)
  const previous = kept && kept.db === lease?.db && kept.datasetKey === datasetKey ? kept : null
  const isNews = state !== previous?.state && (state.rows !== null || state.error !== null)
  const shown = lease && isNews ? { ...present(previous, state, options), db: lease.db, datasetKey } : previous
  if (shown !== kept) keep(shown)

  const data = shown?.data ?? NOTHING
  const error = shown?.state.error ?? acquiring.error
  const isOutstanding = acquiring.isRunning || (completion !== null && state.includes !== completion)
  const hasArrived = enabled && !error && !isOutstanding
  const isAwaited = useIsAwaited(acquiring.key, hasArrived)
  const isAcquiring = isAwaited && enabled && !error
  const isTooEarly = isAcquiring && shown?.includedKey !== acquiring.key && (isEmpty?.(data) ?? data.length === 0)
  return {
    data,
    windowOffset: shown?.offset ?? null,
    isLoading: enabled && (!shown || isTooEarly),
    isAcquiring,
    error,
    async refetch() {
      acquiring.retry()
      await read.refresh()
    },
  }
}

/** What there is to show after a query has said something new. */
function present<R, T>(
  previous: Shown<R, T> | null,
  state: LiveReadState<R>,
  { window, transform }: MirrorQueryOptions<R, T>,
): Omit<Shown<R, T>, 'db' | 'datasetKey'> {
  const { rows, includes } = state
  const includedKey = includes?.key ?? previous?.includedKey ?? null
  if (previous && (rows === null || rows === previous.state.rows)) return { ...previous, state, includedKey }
  return {
    state,
    includedKey,
    offset: window?.offset ?? null,
    // Without a transform, the rows are what is shown.
    data: transform?.(rows ?? NOTHING) ?? ((rows ?? NOTHING) as readonly unknown[] as readonly T[]),
  }
}
