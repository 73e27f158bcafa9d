import { sleep, systemTime, type Time } from '@zenqo/contracts/time.ts'
import type { Engine, Row } from '../engine.ts'
import { isOwnerRetirement } from '../worker/is-owner-retirement.ts'
import type { LiveNamespace } from './live-extension.ts'

const MAX_OWNER_REFRESH_ATTEMPTS = 3
/** Between attempts to open. It doubles each time. */
const OWNER_RETRY_BACKOFF_MS = 25

/** The engine as live queries need it. */
export type LiveSource = Pick<Engine, 'waitReady' | 'onLeaderChange'> & { live: Pick<LiveNamespace, 'query'> }

export interface LiveQueryHandle {
  /** Delivers the rows as they are now, changed or not. */
  refresh(): Promise<void>
  unsubscribe(): Promise<void>
}

export interface LiveSubscriptionOptions<R> {
  source: LiveSource
  sql: string
  params: readonly unknown[]
  canLag?: boolean
  onRows: (rows: R[]) => void
  /** Called with the reason why the rows are out of date. */
  onError: (error: unknown) => void
  /** After its abort nothing is delivered, reported or recovered. */
  signal: AbortSignal
  time?: Time | undefined
}

/** A live query that outlives a change of the database's owner, with which its view and its listeners go. */
export async function subscribeLiveQuery<R = Row>(options: LiveSubscriptionOptions<R>): Promise<LiveQueryHandle> {
  const { source, sql, params, canLag = false, onRows, onError, signal, time = systemTime } = options
  let active = true
  const observing = () => active && !signal.aborted

  let ownerChanges = 0
  let recover: (() => void) | null = null
  const stopWatching = source.onLeaderChange?.(() => {
    ownerChanges += 1
    recover?.()
  })

  async function retryAcrossOwners<T>(work: () => Promise<T>, backoffMs: number): Promise<T> {
    for (let attempt = 1; ; attempt++) {
      await source.waitReady
      try {
        return await work()
      } catch (error) {
        if (!isOwnerRetirement(error) || attempt === MAX_OWNER_REFRESH_ATTEMPTS) throw error
      }
      await sleep(time, backoffMs * 2 ** (attempt - 1))
    }
  }

  const open = () =>
    source.live.query<R>({
      query: sql,
      params,
      canLag,
      callback(result) {
        if (observing()) onRows(result.rows)
      },
      onError(error) {
        // An owner change has a recovery of its own, which reports for itself.
        if (observing() && !isOwnerRetirement(error)) onError(error)
      },
    })
  const liveQuery = await retryAcrossOwners(open, OWNER_RETRY_BACKOFF_MS).catch(error => {
    stopWatching?.()
    throw error
  })

  const refresh = () =>
    retryAcrossOwners(async () => {
      if (observing()) await liveQuery.refresh()
    }, 0)
  recover = () => {
    const change = ownerChanges
    refresh().catch(error => {
      // After a further owner change, the recovery from that one reports for itself.
      if (observing() && change === ownerChanges) onError(error)
    })
  }
  // The owner may have changed while the query was being opened.
  if (ownerChanges > 0) recover()

  let ended: Promise<void> | null = null
  return {
    refresh,
    unsubscribe() {
      active = false
      stopWatching?.()
      return (ended ??= liveQuery.unsubscribe())
    },
  }
}
