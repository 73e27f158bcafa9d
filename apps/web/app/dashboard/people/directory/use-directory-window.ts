import { type ListQuery, useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useIdentityDirectory } from '@zenqo/hooks/records/use-identity-directory.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { directoryCoverageFromRows, type SavedPage } from '@zenqo/local-db/replication/slices/coverage.ts'
import { tableKey } from '@zenqo/local-db/replication/table-key.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { useState } from 'react'

export const DIRECTORY_WINDOW_SIZE = 120

export interface Directory<Item> {
  table: 'contacts' | 'user_companies'
  query: ListQuery<Row>
  toItem: (row: Row) => Item
}

/** The receipts of a table's fresh pages. None until there is a last page, so that hundreds aren't read in vain. */
function coverageSql(workspaceId: string, table: string) {
  const isPage = sql`table_name = ${tableKey(workspaceId, table)} AND fresh AND starts_with(acquisition, '{"kind":"page"')`
  return sql<SavedPage>`
    SELECT acquisition, value, fresh FROM _sync_coverage
    WHERE ${isPage} AND EXISTS (SELECT FROM _sync_coverage WHERE ${isPage} AND value -> 'complete' = 'true')`
}

/** A row that was in the last window too gives the same item again, so that its card doesn't render again. */
function createItemCache<Item>(toItem: (row: Row) => Item) {
  let items = new Map<string, Item>()
  return (rows: readonly Row[]) => {
    const last = items
    items = new Map()
    return rows.map(row => {
      const text = JSON.stringify(row)
      const item = last.get(text) ?? toItem(row)
      items.set(text, item)
      return item
    })
  }
}

/** One window of a directory, while the whole table is read into the mirror. The last window stays until the next is there. */
export function useDirectoryWindow<Item>(
  { table, query, toItem }: Directory<Item>,
  wanted: { limit: number; offset: number },
) {
  const limit = Math.min(DIRECTORY_WINDOW_SIZE, Math.max(1, wanted.limit))
  const offset = Math.max(0, wanted.offset)
  const [toItems] = useState(() => createItemCache(toItem))
  const population = useIdentityDirectory(table)
  const rows = useRows(scope => query.rows(query.from(scope), sql`LIMIT ${limit} OFFSET ${offset}`), {
    window: { key: `${table}:${limit}`, offset },
    transform: toItems,
  })
  // A query of its own, so that scrolling doesn't count again.
  const count = useRows(scope => sql<{ total: number }>`SELECT count(*)::int AS total ${query.from(scope)}`)
  const coverage = useRows(({ workspaceId }) => coverageSql(workspaceId, table), {
    transform: pages => [directoryCoverageFromRows(table, pages).kind === 'complete'],
  })
  const complete = coverage.data[0] ?? false
  const shownOffset = rows.windowOffset ?? offset
  return {
    items: rows.data,
    /** The offset of `items`, which lags behind the wanted one. */
    offset: shownOffset,
    total: Math.max(count.data[0]?.total ?? 0, rows.data.length > 0 ? shownOffset + rows.data.length : 0),
    complete,
    isLoading: rows.isLoading || (rows.data.length === 0 && population.loading && !complete),
    error: rows.error ?? count.error ?? population.error,
    retry() {
      population.retry()
      // A read that fails again reports it through `error`.
      void Promise.allSettled([rows.refetch(), count.refetch()])
    },
  }
}
