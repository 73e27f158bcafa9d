/*
 * Reads the members of a feed entry for display, and applies an operation to all of an entry's
 * rows. The display follows one window at a time, while the action first collects the ids page by
 * page and dispatches them after the transaction has ended.
 */
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { compileSql } from '@zenqo/local-db/schema/sql.ts'
import { useStableTimestamp } from '../../lists/stable-timestamp.ts'
import { feedRowToItem } from '../feed-event-row.ts'
import { type FeedDispatch, SAVE_FAILED } from '../rows/feed-actions.ts'
import { feedGroupIdsSql, feedMemberWindowSql, GROUP_ID_PAGE_SIZE } from './feed-sql.ts'
import type { FeedFilter } from './filters.ts'

export function useFeedGroupMembers(filter: FeedFilter, entryKey: string, offset: number) {
  const nowMs = useStableTimestamp()
  const { data, windowOffset, ...read } = useRows(
    scope => feedMemberWindowSql({ scope, filter, nowMs }, entryKey, offset),
    {
      window: { key: `feed-members ${filter} ${entryKey}`, offset },
      // A row that gives no item is left out, so a window can hold fewer items than rows.
      transform: rows => rows.flatMap(row => feedRowToItem(row) ?? []),
    },
  )
  return { ...read, items: data, offset: windowOffset ?? offset }
}

/** Returns a function that applies an operation to every row of an entry, and throws at the first refusal. */
export function useFeedGroupAction(filter: FeedFilter) {
  const scope = useDashboardScope()
  const { db } = useLocalDb()
  return async (entryKey: string, dispatch: FeedDispatch): Promise<void> => {
    if (!db || !scope) throw new Error('Feed is not ready')
    // The time is taken once, so all pages judge expiry by the same moment.
    const read = { scope, filter, nowMs: Date.now() }
    const ids: string[] = []
    // One transaction, so that replication can't change the entry between two pages.
    await db.transaction(async transaction => {
      for (;;) {
        // The last id is the cursor. The first pass has none and sends null, for which the query
        // leaves the condition out.
        const { sql, params } = compileSql(feedGroupIdsSql(read, entryKey, ids.at(-1) ?? null))
        const { rows } = await transaction.query<{ id: string }>(sql, params)
        ids.push(...rows.map(({ id }) => id))
        // 130 rows take pages of 60, 60 and 10; exactly 120 take a third page, which is empty.
        if (rows.length < GROUP_ID_PAGE_SIZE) return
      }
    })
    // Runs one dispatch at a time. A refusal leaves the remaining ids untouched, and nothing here
    // undoes the earlier ones.
    for (const id of ids) if (!(await dispatch(id)).ok) throw new Error(SAVE_FAILED)
  }
}
