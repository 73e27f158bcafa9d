import { useMemo } from 'react'
import { useSteadyWindow } from '../../lists/use-steady-window.ts'
import type { FeedWindowRow, FeedWindowSnapshot } from '../data/feed-sql.ts'

export interface PlacedEntry {
  /** Another one once the entry is pinned or unpinned, which moves it. */
  id: string
  row: FeedWindowRow
  /** Whether it stands under "Pinned". */
  isPinned: boolean
}

interface LoadedFeed extends Pick<FeedWindowSnapshot, 'rows' | 'total' | 'target_index'> {
  offset: number
}

/** The feed's entries, which keep their places while the pointer moves over them. */
export function useSteadyEntries({ rows, offset, total, target_index: targetIndex }: LoadedFeed) {
  const items = useMemo(
    () => rows.map((row): PlacedEntry => ({ id: `${row.entry_key} ${row.is_pinned}`, row, isPinned: row.is_pinned })),
    [rows],
  )
  const steady = useSteadyWindow({ items, offset, total }, { rowId: ({ row }) => row.id })
  const target = targetIndex === null ? undefined : rows[targetIndex - offset]
  const targetPlace = steady.items.findIndex(({ row }) => row.entry_key === target?.entry_key)
  return { ...steady, targetIndex: targetPlace < 0 ? targetIndex : steady.offset + targetPlace }
}
