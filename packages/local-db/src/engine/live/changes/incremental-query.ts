/*
 * Rebuilds a query's full, ordered result in memory from the changes that a feed reports. The
 * feed's callback applies each batch to a linked list of rows, then hands a fresh array to the
 * subscribers. The order comes from `__after__`, the key of the preceding row, so keys must be
 * unique within the result.
 */
import type { ResultSet, Row } from '../../engine.ts'
import { type ChangeFeedOptions, openChangeFeed } from './change-feed.ts'
import type { ChangeRow } from './change-statement.ts'
import type { LiveState } from '../live-view.ts'
import { createSubscribers } from '../subscribers.ts'

export type OrderedRows = Pick<ResultSet, 'rows' | 'fields'>

export interface IncrementalQuery {
  initialResults: OrderedRows
  subscribe(callback: (result: OrderedRows) => void): void
  unsubscribe(callback?: (result: OrderedRows) => void): Promise<void>
  refresh(): Promise<void>
}

/** Keeps all rows of a query in their order, while only their changes leave the engine. */
export async function openIncrementalQuery(
  state: LiveState,
  options: ChangeFeedOptions<OrderedRows>,
): Promise<IncrementalQuery> {
  const { query, params, key, callback, onError, signal } = options
  if (!key) throw new Error('key is required for incremental queries')
  const rows = createOrderedRows(key)
  const subscribers = createSubscribers(callback, () => feed.unsubscribe())
  let fields: ResultSet['fields'] | null = null
  const feed = await openChangeFeed(state, {
    query,
    params: params ?? null,
    key,
    callback(changes) {
      rows.apply(changes)
      // The feed already calls back while it opens, before its fields are known. Those rows are
      // applied here but announced only once, after the opening.
      if (fields) subscribers.notify({ rows: rows.read(), fields })
    },
    ...(onError && { onError }),
  })
  fields = feed.fields
  const initialResults = { rows: rows.read(), fields }
  subscribers.notify(initialResults)
  await subscribers.leaveWith(signal, onError)
  return {
    initialResults,
    subscribe: subscribers.subscribe,
    unsubscribe: subscribers.unsubscribe,
    refresh: feed.refresh,
  }
}

function createOrderedRows(keyColumn: string) {
  const byKey = new Map<unknown, Row>()
  /** From a row's key to the key of the next row; null leads to the first. */
  const next = new Map<unknown, unknown>()

  function apply(change: ChangeRow) {
    if (change.__op__ === 'RESET') {
      byKey.clear()
      next.clear()
      return
    }
    const { __op__, __changed_columns__: changed, ...row } = change
    const key = row[keyColumn]
    const known = byKey.get(key)
    if (__op__ === 'DELETE') {
      byKey.delete(key)
      // Another row may have taken its place already.
      if (next.get(known?.['__after__']) === key) next.delete(known?.['__after__'])
      return
    }
    // An update has null in its unchanged columns, so only the listed ones may overwrite known
    // values.
    const values = Object.entries(row).filter(([column]) => __op__ === 'INSERT' || changed.includes(column))
    const current: Row = { ...known, [keyColumn]: key, ...Object.fromEntries(values) }
    byKey.set(key, current)
    next.set(current['__after__'], key)
  }

  return {
    apply: (changes: readonly ChangeRow[]) => changes.forEach(apply),
    read(): Row[] {
      const rows: Row[] = []
      // Moves leave old links behind, so the row count ends the walk. When a,x,c becomes c,x,a,
      // the link from a to x remains, and without the limit the walk would circle.
      for (let key = next.get(null); rows.length < byKey.size; key = next.get(key)) {
        const found = byKey.get(key)
        if (!found) break
        const { __after__, ...row } = found
        rows.push(row)
      }
      return rows
    },
  }
}
