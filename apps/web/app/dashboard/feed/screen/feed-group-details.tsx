/*
 * Lists the members of an expanded group in a virtual list of which only a window is loaded.
 * Scrolling changes the wanted offset, and the data hook answers with `items` and the `offset` at
 * which they start. Indexes outside that window draw a placeholder.
 */
import { VirtualList, type VirtualListHandle } from '@zenqo/ui/lists/virtual-list.tsx'
import { useRef, useState } from 'react'
import { useCenteredItem } from '../../lists/use-centered-item.ts'
import { windowOffset } from '../../lists/window-offset.ts'
import { RetryNotice } from '../../pieces/retry-notice.tsx'
import { FEED_MEMBER_WINDOW_SIZE } from '../data/feed-sql.ts'
import type { FeedFilter } from '../data/filters.ts'
import { useFeedGroupMembers } from '../data/use-feed-group.ts'
import { CompactFeedSignalRow } from '../rows/feed-item-body.tsx'

const ROW_HEIGHT = 56
const OVERSCAN = 128
const memberOffset = (index: number) => windowOffset(index, FEED_MEMBER_WINDOW_SIZE / 2)

interface FeedGroupDetailsProps {
  filter: FeedFilter
  entryKey: string
  /** The members after the headline. */
  count: number
  /** The member to bring into view. */
  targetIndex: number | null
}

export function FeedGroupDetails({ filter, entryKey, count, targetIndex }: FeedGroupDetailsProps) {
  const list = useRef<VirtualListHandle>(null)
  // A linked member far down the group decides the first request, so the top needn't load before
  // it.
  const [wantedOffset, setWantedOffset] = useState(() => memberOffset(targetIndex ?? 0))
  const { items, offset, error, refetch } = useFeedGroupMembers(filter, entryKey, wantedOffset)
  useCenteredItem(list, targetIndex)
  function renderMember(index: number) {
    // List indexes count all members after the headline, while `items` starts at `offset`: with an
    // offset of 50, index 53 reads `items[3]`, and index 49 finds nothing.
    const item = items[index - offset]
    if (item) return <CompactFeedSignalRow item={item} />
    return (
      <p role="status" className="type-secondary flex items-center text-ink-4" style={{ height: ROW_HEIGHT }}>
        Loading updates
      </p>
    )
  }
  return (
    <>
      {error && (
        <RetryNotice className="px-0" retryLabel="Retry updates" onRetry={refetch}>
          These updates could not load.
        </RetryNotice>
      )}
      <VirtualList
        ref={list}
        ariaLabel="More updates"
        count={count}
        estimatedHeight={ROW_HEIGHT}
        overscan={OVERSCAN}
        itemKey={index => items[index - offset]?.id ?? `${entryKey}:${index}`}
        renderItem={renderMember}
        onViewChange={({ top }) => setWantedOffset(memberOffset(top.index))}
        className="mt-1 max-h-90"
      />
    </>
  )
}
