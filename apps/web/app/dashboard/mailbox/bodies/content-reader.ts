import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import { compileSql } from '@zenqo/local-db/schema/sql.ts'
import type { ContentRow } from '../message-content.ts'
import { CONTENT_WATCH_SQL, messageContentSql } from './content-queries.ts'

export interface ContentListener {
  onRows(rows: ContentRow[], askedIds: readonly string[]): void
  onError(error: Error): void
}

/**
 * Keeps the content of some messages read, one query at a time. A single constant live query reports changes, so
 * that scrolling through a list doesn't open and close a live query for each set of ids.
 */
export function createContentReader(db: LocalDb, scope: AccountScope, { onRows, onError }: ContentListener) {
  let wanted: { ids: readonly string[]; fullIds: readonly string[] } = { ids: [], fullIds: [] }
  let watch: ReturnType<LocalDb['live']['query']> | null = null
  let isOutdated = false
  let isReading = false
  /** Callers of `refresh` who wait for a read that hasn't started yet. */
  let waiting: (() => void)[] = []

  function openWatch() {
    const opened: NonNullable<typeof watch> = db.live.query(
      CONTENT_WATCH_SQL,
      [],
      () => watch === opened && void refresh(),
      error => watch === opened && onError(error),
    )
    // The read that awaits it reports the failure; the next one tries again.
    opened.catch(() => watch === opened && (watch = null))
    return opened
  }

  function closeWatch() {
    // A watch that fails to close is ignored from here on anyway.
    watch?.then(handle => handle.unsubscribe()).catch(() => {})
    watch = null
  }

  async function readOnce() {
    let served: typeof waiting = []
    try {
      // The watch comes first, or a change between the read and its opening would be missed.
      if (wanted.ids.length > 0) await (watch ??= openWatch()).finally(() => (isOutdated = false))
      isOutdated = false
      served = waiting
      waiting = []
      const { ids, fullIds } = wanted
      if (ids.length === 0) return
      const { sql, params } = compileSql(messageContentSql(scope, ids, fullIds))
      onRows((await db.query<ContentRow>(sql, params)).rows, ids)
    } catch (error) {
      onError(error instanceof Error ? error : new Error(String(error)))
      if (!isOutdated) served.push(...waiting.splice(0))
    } finally {
      for (const resolve of served) resolve()
    }
  }

  async function readWhileOutdated() {
    isReading = true
    while (isOutdated) await readOnce()
    isReading = false
  }

  /** Resolves after a read that started after this call. */
  function refresh(): Promise<void> {
    const read = new Promise<void>(resolve => waiting.push(resolve))
    isOutdated = true
    if (!isReading) void readWhileOutdated()
    return read
  }

  return {
    refresh,
    /** Both lists are sorted. With no ids, nothing is read or watched. */
    want(ids: readonly string[], fullIds: readonly string[]): void {
      if (JSON.stringify({ ids, fullIds }) === JSON.stringify(wanted)) return
      wanted = { ids, fullIds }
      if (ids.length === 0) closeWatch()
      else void refresh()
    },
  }
}
