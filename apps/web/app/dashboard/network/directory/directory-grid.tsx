/*
 * Decides what a directory shows: cards under a status line, a failure, an empty state or a
 * loading line. A known total comes first, so an error during a later load keeps the cards on
 * screen and only adds a retry button to the status line. It also reports when the view is ready,
 * and asks for another range when the window lies past the end of the list.
 */
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import type { Glyph } from '@zenqo/ui/icons/glyph.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { useEffect } from 'react'
import { usePrimaryViewReady } from '../../navigation/primary-view.tsx'
import { DirectoryViewport, type DirectoryViewportProps } from './directory-viewport.tsx'
import { LOAD_FAILED_COPY } from './load-failed-copy.ts'

/**
 * `items` is only the loaded window and begins at `offset`, so it can be empty while `total` is
 * above 0. The grid then shows placeholders, not the empty state.
 */
interface DirectoryList<Item> {
  items: readonly Item[]
  offset: number
  total: number
  /** Whether the mirror holds the whole directory. */
  complete: boolean
  isLoading: boolean
  error: Error | null
  retry(): void
}

export interface DirectoryGridProps<Item> extends Pick<
  DirectoryViewportProps<Item>,
  'name' | 'onRangeChange' | 'renderCard'
> {
  list: DirectoryList<Item>
  empty: { icon: Glyph; title: string; body: string }
}

const STATUS_LINE = 'type-caption flex h-11 shrink-0 items-center justify-between px-5 text-ink-3'

/** A directory in each of its states. */
export function DirectoryGrid<Item extends { id: string }>({ list, empty, ...viewport }: DirectoryGridProps<Item>) {
  const { items, offset, total, isLoading, error } = list
  const { name, onRangeChange } = viewport
  const withoutRows = error ? 'error' : 'empty'
  // The view is ready once there are rows, an error or a finished load. While it is still loading
  // without any of these the second argument already says "empty", but the first one is false.
  usePrimaryViewReady(!isLoading || items.length > 0 || error !== null, items.length > 0 ? 'content' : withoutRows)
  // With an offset of 120 and a total of 100 this asks for index 99, which `windowOffsetFor` turns
  // into offset 60. That lies inside the list, so the effect doesn't ask again.
  useEffect(() => {
    // The directory has shrunk to above the window.
    if (total > 0 && offset >= total) onRangeChange(total - 1)
  }, [offset, total, onRangeChange])

  if (total > 0) {
    return (
      <div className="flex h-full flex-col">
        <DirectoryStatus list={list} label={name.toLowerCase()} />
        <DirectoryViewport {...viewport} items={items} offset={offset} total={total} />
      </div>
    )
  }
  if (error) return <EmptyState variant="idle" icon={SEMANTIC_ICONS['status.people']} {...LOAD_FAILED_COPY} />
  if (!isLoading) return <EmptyState variant="idle" {...empty} />
  return (
    <p role="status" className={`${STATUS_LINE} animate-late`}>
      Loading directory…
    </p>
  )
}

const DirectoryStatus = ({ list, label }: { list: DirectoryList<unknown>; label: string }) => (
  <div role="status" className={STATUS_LINE}>
    {list.total.toLocaleString()} {label}
    {!list.complete && ' loaded so far'}
    {list.error && (
      <Button variant="tertiary" size="sm" onClick={list.retry}>
        Retry loading
      </Button>
    )}
  </div>
)
