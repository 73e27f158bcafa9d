import type { Time, Timer } from '@zenqo/contracts/time.ts'
import { asError } from '../../engine/as-error.ts'
import type { RowChange } from '../rows/row-change.ts'
import type { Acquisition } from '../slices/acquisition.ts'
import { forgetProgress } from './progress.ts'
import { readSlice } from './read-slice.ts'
import { Readiness } from './readiness.ts'
import { UnavailableShapeError } from './request-shape.ts'
import type { Complete } from './save-page.ts'
import { type ConnectionContext, openTableConnection, type TableConnection } from './table-connection.ts'

const FIRST_RESTART_MS = 1000
const MAX_RESTART_MS = 60_000

/** Why a page can't be finished that was begun before the mirror lost its place. */
class ExpiredError extends Error {
  override name = 'ExpiredError'
}

export type TableState = 'connecting' | 'current' | 'offline'

export interface TableDeliveryOptions extends ConnectionContext {
  time: Time
  /** Called at every change of state, and at every failure. */
  report: (state: TableState, error?: Error) => void
  /** What the mirror holds of the table has to be read again. */
  onExpired: () => void
  /** The table was unavailable, and is followed again. */
  onOfferedAgain: () => void
}

export interface TableDelivery {
  /** Resolves once the mirror follows the table. */
  start(): Promise<void>
  /** Reads a page of a slice into the mirror and returns its rows. `complete` runs as soon as the page counts. */
  snapshot(acquisition: Acquisition, complete?: Complete): Promise<RowChange[]>
  /** For when the server may be reachable again: doesn't wait for the next attempt. */
  reconnect(): void
  close(reason: Error): void
}

/** Keeps one table of the mirror in step with the server. After a failure it begins again, at growing intervals. */
export function createTableDelivery(options: TableDeliveryOptions): TableDelivery {
  const { key, table, commits, time, report, onExpired, onOfferedAgain } = options
  let connection: TableConnection | null = null
  let ready = new Readiness()
  let state: TableState = 'offline'
  /** The mirror's place in the table's changes was lost, and it has no other yet. */
  let isLost = false
  /** The server has said that it has no such table. Until it is asked again, requests for it fail. */
  let isUnavailable = false
  let isOver = false
  let restart: Timer | null = null
  let restartMs = FIRST_RESTART_MS

  function enter(next: TableState, error?: Error) {
    if (next !== state || error) report(next, error)
    state = next
  }

  function resetReadiness() {
    if (ready.isSettled) ready = new Readiness()
  }

  function connect() {
    restart?.cancel()
    resetReadiness()
    enter('connecting')
    connection = openTableConnection(options, {
      onCurrent() {
        isLost = false
        restartMs = FIRST_RESTART_MS
        enter('current')
        ready.reach()
        if (isUnavailable) onOfferedAgain()
        isUnavailable = false
      },
      onOffline: () => enter('offline'),
      onLost: lose,
      onFailure: fail,
    })
  }

  /** Follows the table from now on. What has changed until then, only reading everything again can tell. */
  function lose() {
    if (isLost) return fail(new Error('The server forgets every position'))
    isLost = true
    connection?.end(new ExpiredError('Acquired range expired before completion'))
    const forgotten = commits.add(table, async transaction => {
      await forgetProgress(transaction, key)
      return false
    })
    connect()
    forgotten.then(onExpired, fail)
  }

  function fail(failure: unknown) {
    if (isOver) return
    const error = asError(failure)
    connection?.end(error)
    connection = null
    // When `forgetProgress` has failed, the lost position is still stored: the next connection will lose it once more.
    isLost = false
    restart?.cancel()
    resetReadiness()
    ready.fail(error)
    enter('offline', error)
    if (error instanceof UnavailableShapeError) isUnavailable = true
    restart = time.after(restartMs, connect)
    restartMs = Math.min(2 * restartMs, MAX_RESTART_MS)
  }

  function start() {
    if (!connection && !isUnavailable && !isOver) connect()
    return ready.reached
  }

  return {
    start,
    async snapshot(acquisition, complete) {
      for (;;) {
        await start()
        if (!connection) throw new Error('Delivery stream is unavailable')
        try {
          return await readSlice(connection, options, acquisition, complete)
        } catch (error) {
          // It was nobody's fault: the page is read again from the new place on.
          if (!(error instanceof ExpiredError)) throw error
        }
      }
    },
    reconnect() {
      if (isOver) return
      if (ready.isSettled && connection) return connection.refresh()
      connection?.end(new Error('Connecting anew'))
      connect()
    },
    close(reason) {
      isOver = true
      restart?.cancel()
      connection?.end(reason)
      resetReadiness()
      ready.fail(reason)
    },
  }
}
