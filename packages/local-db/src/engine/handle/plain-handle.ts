/*
 * Adapts an engine and its live session to the local database interface, mostly by passing each
 * call straight on.
 */
import type { Engine } from '../engine.ts'
import type { LiveQuerySession } from '../live/live-query-session.ts'
import type { LocalDb } from '../local-db.ts'
import { createTransactionHandle, queryRows } from './transaction-handle.ts'

/** The database without any guard. Closing it closes the engine. */
export function createPlainHandle(engine: Engine, live: LiveQuerySession): LocalDb {
  let closed: Promise<void> | null = null
  return {
    query: (sql, params = []) => queryRows(engine, sql, params),
    async exec(sql, params = []) {
      // The engine's `exec` takes no parameters, so a statement with them goes through `query` in
      // a transaction of its own; without them the text may be a script.
      await (params.length > 0 ? engine.transaction(transaction => transaction.query(sql, params)) : engine.exec(sql))
    },
    transaction: work => engine.transaction(transaction => work(createTransactionHandle(transaction))),
    async replayableTransaction() {
      throw new Error('Workspace admission is required')
    },
    live,
    onFailure: callback => engine.onFailure(callback),
    onOwnerChange: callback => engine.onLeaderChange?.(callback) ?? (() => {}),
    // Live queries end before the engine they run on, and `finally` closes the engine even when
    // ending them fails. Repeated calls share one promise.
    close: () => (closed ??= live.close().finally(() => engine.close())),
  }
}
