import type { Engine, EngineTransaction, Unlisten } from '../engine.ts'
import { formatQuery } from '../statements/format-query.ts'
import { changeChannel, ensure, tableKey } from './notification-triggers.ts'
import type { RefreshOrder } from './refresh-order.ts'
import { tablesOfView } from './tables-of-view.ts'

/** What the live queries of one engine share. */
export interface LiveState {
  engine: Engine
  /** Keys of the tables that are known to have change notifications. */
  seen: Set<string>
  /** Once true, live queries leave the catalog's triggers alone. */
  prepared: boolean
  order: RefreshOrder
}

export interface LiveView {
  /** How the names of all objects of this view begin. */
  prefix: string
  name: string
  /**
   * Makes the view, and in the same transaction whatever else `finish` makes. After an owner change it does so again.
   * `begin` comes first in it, and gets the query with its parameters written in.
   */
  open<T>(
    finish: (tx: EngineTransaction) => Promise<T>,
    begin?: (tx: EngineTransaction, text: string) => Promise<void>,
  ): Promise<T>
  /** Ends the listening, and drops the view and what the script `drop` names. */
  close(drop: string): Promise<void>
  /** Whether a failure says that the connection which had the view's objects is gone, and they with it. */
  isGone(error: unknown): boolean
}

/** A query as a temporary view. `onChange` is called after every commit that changed a table behind it. */
export function createLiveView(
  state: LiveState,
  query: { query: string; params?: readonly unknown[] | null | undefined },
  onChange: () => void,
): LiveView {
  const prefix = `live_query_${crypto.randomUUID().replaceAll('-', '')}`
  const name = `${prefix}_view`
  const unlisten = new Map<string, Unlisten>()
  const isGone = (error: unknown) =>
    error instanceof Error && error.message.includes(`"${prefix}`) && error.message.endsWith('does not exist')

  return {
    prefix,
    name,
    isGone,
    async open(finish, begin) {
      const { keys, result } = await state.engine._zenqoLiveSubscriptionTransaction(async tx => {
        const text = await formatQuery(state.engine, query.query, query.params, tx)
        await begin?.(tx, text)
        await tx.query(`CREATE OR REPLACE TEMP VIEW ${name} AS ${text}`)
        const tables = await tablesOfView(tx, name)
        const keys = await ensure(tx, tables, state.seen, state.prepared)
        const result = await finish(tx)
        for (const table of tables) {
          const channel = changeChannel(tableKey(table))
          unlisten.set(channel, await tx.listen(`"${channel}"`, onChange))
        }
        return { keys, result }
      })
      for (const key of keys) state.seen.add(key)
      return result
    },
    async close(drop) {
      try {
        await state.engine._zenqoLiveSubscriptionTransaction(async tx => {
          for (const stop of unlisten.values()) await stop(tx)
          await tx.exec(`DROP VIEW IF EXISTS ${name}; ${drop}`)
        })
      } catch (error) {
        if (!isGone(error)) throw error
      }
    },
  }
}
