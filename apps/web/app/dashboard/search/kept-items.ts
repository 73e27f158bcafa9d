import { createExclusiveSection } from '@zenqo/local-db/engine/exclusive-section.ts'
import { sqlText } from '@zenqo/local-db/schema/sql.ts'
import { readAggregates, shownSql, type Source } from './segments.ts'
import { createTableCopy } from './table-copy.ts'
import { readTableStates } from './table-states.ts'

/** All rows that a screen shows, in no order. */
export interface KeptItems<Item> {
  /**
   * Reads what was written since the last time, and returns the same list when that was nothing. The first reading of a
   * large table takes seconds; `onPart` gets what is there meanwhile, each time twice as much.
   */
  refresh(signal?: AbortSignal, onPart?: (items: readonly Item[]) => void): Promise<readonly Item[]>
}

/**
 * For a screen that shows a hundred thousand rows at once. Read by a live query, they would all come again after each
 * change, and keep both the database and the page from anything else meanwhile. `toItem` gets the `shown` values in
 * their order.
 */
export function createKeptItems<Item>(source: Source, toItem: (values: readonly unknown[]) => Item): KeptItems<Item> {
  const { db, kept } = source
  const copy = createTableCopy(source, async (_, segment) => {
    const { fingerprint, rows } = await readAggregates(
      source,
      segment,
      sqlText(`string_agg(${shownSql(kept)}, ',') AS rows`),
    )
    return { fingerprint, items: (JSON.parse(`[${rows ?? ''}]`) as unknown[][]).map(toItem) }
  })
  const refreshes = createExclusiveSection()
  const readItems = () => copy.segments.flatMap(segment => segment.items)
  let items: readonly Item[] | null = null

  return {
    refresh: (signal, onPart) =>
      refreshes.run(async () => {
        signal?.throwIfAborted()
        let reported = 0
        function reportPart() {
          if (items || copy.segments.length < 2 * reported) return
          reported = copy.segments.length
          onPart?.(readItems())
        }
        const states = await readTableStates(db, [kept.table])
        const hasChanged = await copy.refresh(states.get(kept.table)!, signal, reportPart)
        if (hasChanged || !items) items = readItems()
        return items
      }),
  }
}
