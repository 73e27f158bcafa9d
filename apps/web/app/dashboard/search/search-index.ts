import { bestMatches, idsWith, type Match } from './best-matches.ts'
import { readSearchedSegment } from './searched-segment.ts'
import type { Searched } from './searched.ts'
import type { Source } from './segments.ts'
import { createTableCopy } from './table-copy.ts'
import type { TableState } from './table-states.ts'
import { searchable } from './text-column.ts'

/**
 * Keeps the searched texts of a table in memory: looking through a hundred thousand rows at each key would take the
 * database too long.
 */
export interface SearchIndex {
  /** Reads the segments that have changed. Returns whether there were any. One call at a time. */
  refresh(table: TableState): Promise<boolean>
  find(query: string, limit: number): Match[]
  /** The ids of matching rows. Null when they are more than `limit`, or before the first refresh. */
  narrow(query: string, limit: number, isNamed?: boolean): string[] | null
}

export function createSearchIndex(source: Source<Searched>): SearchIndex {
  const copy = createTableCopy(source, readSearchedSegment)
  return {
    refresh: table => copy.refresh(table),
    find: (query, limit) => bestMatches(source.kept, copy.segments, searchable(query), limit),
    narrow: (query, limit, isNamed = false) =>
      copy.isRead() ? idsWith(source.kept, copy.segments, searchable(query), limit, isNamed) : null,
  }
}
