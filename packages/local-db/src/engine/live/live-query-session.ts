import type { Time } from '@zenqo/contracts/time.ts'
import { asError } from '../as-error.ts'
import type { Row } from '../engine.ts'
import { type LiveSource, type LiveQueryHandle, subscribeLiveQuery } from './live-subscription.ts'

export interface LiveReadOptions {
  /** While changes come all the time, a slow query may skip some of them. Default: false. */
  canLag?: boolean
}

export interface LiveQuerySession {
  /**
   * Calls back with the rows before it resolves, and again after every change of a table that the query reads.
   * `onError` receives later errors.
   */
  query<R = Row>(
    sql: string,
    params: readonly unknown[] | null | undefined,
    callback: (rows: R[]) => void,
    onError?: (error: Error) => void,
    options?: LiveReadOptions,
  ): Promise<LiveQueryHandle>
  /** Ends all subscriptions. */
  close(): Promise<void>
}

/** The live queries of one database handle. `reportError` receives every error after a subscription's opening. */
export function createLiveQuerySession(
  source: LiveSource,
  reportError: (error: Error) => void,
  time?: Time,
): LiveQuerySession {
  const closing = new AbortController()
  const subscriptions = new Set<Promise<LiveQueryHandle>>()
  let closed: Promise<void> | null = null

  async function closeAll() {
    closing.abort()
    const ends = [...subscriptions].map(async opening => {
      const subscription = await opening.catch(() => null)
      await subscription?.unsubscribe()
    })
    const failed = (await Promise.allSettled(ends)).find(end => end.status === 'rejected')
    if (failed) throw asError(failed.reason)
  }

  return {
    async query(sql, params, callback, onError, { canLag = false } = {}) {
      if (closed) throw new Error('local database live session is closed')
      const opening = subscribeLiveQuery({
        source,
        sql,
        params: [...(params ?? [])],
        canLag,
        onRows: callback,
        onError(error) {
          reportError(asError(error))
          onError?.(asError(error))
        },
        signal: closing.signal,
        time,
      })
      subscriptions.add(opening)
      const { refresh, unsubscribe } = await opening.catch(error => {
        subscriptions.delete(opening)
        throw asError(error)
      })
      const end = () => {
        const ended = unsubscribe()
        ended.then(() => subscriptions.delete(opening)).catch(() => {})
        return ended
      }
      if (closed) await end()
      return { refresh, unsubscribe: end }
    },
    close: () => (closed ??= closeAll()),
  }
}
