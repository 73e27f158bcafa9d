/*
 * Shows the feed under one filter as a virtual list over a moving window of loaded entries.
 * Scrolling sets the offset that `useFeed` loads; its result passes through `useSteadyEntries`,
 * which supplies the entries, offset and total that the list draws. List indexes run over the
 * whole feed while `entries` starts at `offset`, so lookups subtract it. A linked event is centred
 * and highlighted once its index is known.
 */
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { VirtualList, type VirtualListHandle } from '@zenqo/ui/lists/virtual-list.tsx'
import { type Ref, useCallback, useEffect, useImperativeHandle, useMemo, useRef, useState } from 'react'
import { useCenteredItem } from '../../lists/use-centered-item.ts'
import { useVirtualWindow } from '../../lists/use-virtual-window.ts'
import { windowOffset } from '../../lists/window-offset.ts'
import { readyOutcome, usePrimaryViewReady } from '../../navigation/primary-view.tsx'
import { FeedRowPlaceholders } from '../../pieces/feed-row-placeholders.tsx'
import { RetryNotice } from '../../pieces/retry-notice.tsx'
import type { FeedFilter } from '../data/filters.ts'
import { useFeed } from '../data/use-feed.ts'
import { createFeedDateLabel } from '../date-label.ts'
import { FeedEntry } from './feed-entry.tsx'
import { type PlacedEntry, useSteadyEntries } from './use-steady-entries.ts'

const ENTRY_HEIGHT = 60
const OVERSCAN = 240
const HIGHLIGHT_MS = 4000

/**
 * One formatter serves the whole module; the current time is still read at each call, so headings
 * move on at midnight when rows render again.
 */
const dateLabel = createFeedDateLabel()
const labelOf = ({ isPinned, row }: PlacedEntry) => dateLabel({ isPinned, timestamp: new Date(row.entry_timestamp) })

export interface FeedViewHandle {
  scrollToTop(): void
}

interface FeedViewProps {
  ref: Ref<FeedViewHandle>
  filter: FeedFilter
  /** The event that a link asked for. */
  highlightedId: string | null
  onHighlightEnd: () => void
}

export function FeedView({ ref, filter, highlightedId, onHighlightEnd }: FeedViewProps) {
  const list = useRef<VirtualListHandle>(null)
  const [wantedOffset, setWantedOffset] = useState(0)
  const [viewedTop, setViewedTop] = useState<string | null>(null)
  const feed = useFeed(filter, wantedOffset, highlightedId, viewedTop)
  const { total: loadedTotal, isLoading, error, target_member_index: memberIndex } = feed
  const steady = useSteadyEntries(feed)
  const { items: entries, offset, total, targetIndex, pointerHandlers, onPointerLeave } = steady
  // An error counts as pending as well, since a failed load leaves open whether a group is
  // complete.
  const pending = feed.isAcquiring || error !== null
  // Items newer than `viewedTop` count as new. It is set after the first fill, whose rows are not news.
  if (viewedTop === null && feed.newest_unpinned && !feed.isAcquiring) setViewedTop(feed.newest_unpinned)
  // When the feed shrinks below the wanted offset, the window moves back to the last entry: with
  // 30 entries left and an offset of 100, index 29 decides the new one. An empty feed has no last
  // index and is left out.
  if (loadedTotal > 0 && wantedOffset >= loadedTotal) setWantedOffset(windowOffset(loadedTotal - 1))
  // An error makes the view ready too, as the retry notice is then there to show.
  usePrimaryViewReady(!isLoading || total > 0 || error !== null, readyOutcome(total > 0, error))

  const ids = useMemo(() => entries.map(({ id }) => id), [entries])
  const place = useVirtualWindow({
    name: `feed.${filter}`,
    ids,
    offset,
    total,
    request: index => setWantedOffset(windowOffset(index)),
    // The list is mounted only while there are entries; without it, `false` reports that nothing
    // was scrolled.
    scroll: (index, relative) => list.current?.scrollToIndex(index, { relative }) ?? false,
  })
  const scrollToTop = () => void list.current?.scrollToIndex(0)
  useImperativeHandle(ref, () => ({ scrollToTop }))

  useCenteredItem(list, targetIndex)
  // The time runs from when the target is found, not from when the link arrives, so a slow load
  // doesn't use up the highlight.
  useEffect(() => {
    if (targetIndex === null) return
    const timer = setTimeout(onHighlightEnd, HIGHLIGHT_MS)
    return () => clearTimeout(timer)
  }, [targetIndex, onHighlightEnd])

  // An entry that isn't loaded yet is keyed by its index, and changes to its own key on arrival.
  const itemKey = useCallback((index: number) => entries[index - offset]?.row.entry_key ?? index, [entries, offset])
  const renderEntry = useCallback(
    (index: number) => {
      const entry = entries[index - offset]
      if (!entry) {
        // As high as an entry from the start, or a jump to the end would land far above it.
        return (
          <div style={{ height: ENTRY_HEIGHT }}>
            <FeedRowPlaceholders label="Loading Feed" count={1} />
          </div>
        )
      }
      const label = labelOf(entry)
      // The entry before the first loaded one is unknown, so that one gets no heading unless it is the feed's first.
      const previous = entries[index - offset - 1] ?? entry
      // With labels 'Today', 'Today', 'Yesterday' at the top of the feed, indexes 0 and 2 get a
      // heading.
      return (
        <FeedEntry
          filter={filter}
          row={entry.row}
          heading={index === 0 || labelOf(previous) !== label ? label : null}
          highlight={index === targetIndex ? { memberIndex } : null}
          pending={pending}
        />
      )
    },
    [filter, entries, offset, targetIndex, memberIndex, pending],
  )

  function showNewItems() {
    // Moving the mark to the newest item makes the count of new items start afresh from there.
    setViewedTop(feed.newest_unpinned)
    scrollToTop()
  }
  // The empty state needs a finished load without an error. Entries that are already there stay
  // visible below the retry notice.
  return (
    <div className="flex h-full flex-col">
      {error && (
        <RetryNotice retryLabel="Retry Feed" onRetry={feed.refetch}>
          {feed.problem}
        </RetryNotice>
      )}
      {highlightedId !== null && targetIndex === null && !isLoading && !feed.isAcquiring && (
        <p role="status" className="type-secondary border-b border-hairline px-6 py-2.5 text-ink-3">
          This Feed item is unavailable.
        </p>
      )}
      <div className="relative min-h-0 flex-1">
        {feed.new_count > 0 && (
          // At the left, where it doesn't move as the side panel opens.
          <Button size="sm" className="absolute top-3 left-6 z-10 shadow-popover" onClick={showNewItems}>
            {feed.new_count} new {feed.new_count === 1 ? 'item' : 'items'}
          </Button>
        )}
        {total === 0 && isLoading && <FeedRowPlaceholders label="Loading Feed" />}
        {total === 0 && !isLoading && !error && <FeedEmpty filter={filter} />}
        {total > 0 && (
          <div className="h-full" onPointerLeave={onPointerLeave} {...pointerHandlers}>
            <VirtualList
              ref={list}
              ariaLabel="Feed"
              count={total}
              estimatedHeight={ENTRY_HEIGHT}
              overscan={OVERSCAN}
              itemKey={itemKey}
              renderItem={renderEntry}
              footer={<div className="h-6" />}
              onViewChange={({ top }) => place.observe(top.index, top.relative)}
              className="h-full"
            />
          </div>
        )}
      </div>
    </div>
  )
}

/**
 * No match under a filter says nothing about the feed as a whole, so that text speaks of the
 * filter alone.
 */
const FeedEmpty = ({ filter }: { filter: FeedFilter }) =>
  filter === 'all' ? (
    <EmptyState
      variant="idle"
      icon={SEMANTIC_ICONS['status.signal']}
      title="Your feed is empty"
      body="Career moves across your network appear here as Qiro maps and watches it."
    />
  ) : (
    <EmptyState variant="filter" title="No items match this filter" />
  )
