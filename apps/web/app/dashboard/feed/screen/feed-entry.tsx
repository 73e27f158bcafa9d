/*
 * Places one entry of the feed on screen: a day heading if it has one, then a single event or a
 * group. The member list and the group's dismissal work with the same filter and entry key, so
 * both address the same group.
 */
import { useDispatchDismissFeedItem } from '@zenqo/hooks/local-actions/feed.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useMemo } from 'react'
import { FeedDayHeading } from '../../pieces/feed-row.tsx'
import type { FeedWindowRow } from '../data/feed-sql.ts'
import type { FeedFilter } from '../data/filters.ts'
import { useFeedGroupAction } from '../data/use-feed-group.ts'
import { feedRowToItem } from '../feed-event-row.ts'
import { FeedItemRenderer } from '../feed-item-renderer.tsx'
import { FeedItemGroupRenderer } from '../rows/feed-item-group-renderer.tsx'
import { FeedGroupDetails } from './feed-group-details.tsx'

interface FeedEntryProps {
  filter: FeedFilter
  row: FeedWindowRow
  /** Null when the entry before it stands under the same heading. */
  heading: string | null
  /** Set while a link leads to this entry. */
  highlight: { memberIndex: number | null } | null
  /**
   * Passed on to a group, where it holds back dismissal.
   */
  pending: boolean
}

/** Rows become items here, so that only the entries on screen pay for it. */
export function FeedEntry({ filter, row, heading, highlight, pending }: FeedEntryProps) {
  const item = useMemo(() => feedRowToItem(row), [row])
  const applyToGroup = useFeedGroupAction(filter)
  const dismiss = useDispatchDismissFeedItem()
  // The hooks stand above this return because React needs them in the same order on every render.
  // A row that yields no item draws nothing, not even its heading.
  if (!item) return null
  // An entry of 5 events passes 5 to the group and 4 to its member list, which leaves out the
  // headline.
  const { entry_key: entryKey, entry_count: count } = row
  return (
    <div
      data-cmd-feed-id={count > 1 ? entryKey : item.id}
      data-highlighted={highlight ? '' : undefined}
      className={cn(highlight && '*:last:ring-2 *:last:ring-brand *:last:ring-inset')}
    >
      {heading && <FeedDayHeading>{heading}</FeedDayHeading>}
      {count === 1 ? (
        <FeedItemRenderer item={item} />
      ) : (
        <FeedItemGroupRenderer
          headline={item}
          count={count}
          matchesHighlight={highlight !== null}
          pending={pending}
          onDismiss={() => applyToGroup(entryKey, dismiss)}
          details={
            <FeedGroupDetails
              filter={filter}
              entryKey={entryKey}
              count={count - 1}
              targetIndex={highlight?.memberIndex ?? null}
            />
          }
        />
      )}
    </div>
  )
}
