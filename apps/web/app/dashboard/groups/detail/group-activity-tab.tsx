/*
 * Shows the activity of one group as a windowed list with date headings. The window reports the
 * offset it wants, the hook reads events for that offset, and the steady window passes on the
 * items, offset and total to draw. The events then become rows. Loading, failure and emptiness
 * take the place of the list only while the total is zero.
 */
import type { FeedItem } from '@zenqo/local-db/feed/feed-item.ts'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { useMemo, useState } from 'react'
import { type FeedEventRow, feedRowToItem } from '../../feed/feed-event-row.ts'
import { FeedItemRenderer } from '../../feed/feed-item-renderer.tsx'
import { useSteadyWindow } from '../../lists/use-steady-window.ts'
import { FeedDayHeading } from '../../pieces/feed-row.tsx'
import { RetryNotice } from '../../pieces/retry-notice.tsx'
import { useGroupActivity } from '../data/use-group-activity.ts'
import { GROUP_WINDOW_SIZE, GroupWindow } from '../list/group-window.tsx'
import { GroupsLoadingRows } from '../list/list-states.tsx'
import { groupByBucket } from './group-by-bucket.ts'

interface ActivityRow {
  id: string
  /** Null for an event that this version can't show. It keeps its index in the list. */
  item: FeedItem | null
  /**
   * Set only on the first item of a run with the same label.
   */
  heading: string | undefined
}

function toActivityRows(events: readonly FeedEventRow[], zone: string): ActivityRow[] {
  const rows = events.map(event => ({ id: event.id, item: feedRowToItem(event) }))
  // Events without an item drop out of the grouping but stay in `rows`. With A, an unshowable B
  // and C all from today, A and C form one run, A gets "Today" and B still holds index 1.
  const items = rows.flatMap(({ item }) => item ?? [])
  // Keyed by id and not by label, since a label can come twice. An item must therefore carry the
  // id of its event. The first item of the window gets a heading even if its run began before the
  // offset.
  const headings = new Map(groupByBucket(items, zone).map(({ label, items: [first] }) => [first.id, label]))
  return rows.map(row => ({ ...row, heading: headings.get(row.id) }))
}

const rowKey = (row: ActivityRow) => row.id
const renderRow = ({ item, heading }: ActivityRow) =>
  item && (
    <>
      {heading && <FeedDayHeading>{heading}</FeedDayHeading>}
      <FeedItemRenderer item={item} />
    </>
  )

export const GroupActivityEmpty = () => (
  <EmptyState
    variant="message"
    icon={SEMANTIC_ICONS['status.activity']}
    message="Role changes, moves and news from this group's people show up here."
    className="px-6 pt-10"
  />
)

export function GroupActivityTab({ groupId, scrollParent }: { groupId: string; scrollParent: HTMLElement | null }) {
  const { timezone } = useTimezone()
  const [requestedOffset, setRequestedOffset] = useState(0)
  const { isLoading, error, retry, ...activity } = useGroupActivity(groupId, GROUP_WINDOW_SIZE, requestedOffset)
  const steady = useSteadyWindow({ ...activity, items: activity.events })
  const { items: events, offset, total, pointerHandlers, onPointerLeave } = steady
  const rows = useMemo(() => toActivityRows(events, timezone), [events, timezone])

  // The total is tested too, so a failure while rows are known leaves the list in place.
  if (total === 0 && error) {
    return (
      <RetryNotice retryLabel="Retry" onRetry={retry}>
        Activity could not load.
      </RetryNotice>
    )
  }
  if (total === 0 && isLoading) return <GroupsLoadingRows label="Loading group activity" leading="portrait" />
  if (total === 0) return <GroupActivityEmpty />
  return (
    <div onPointerLeave={onPointerLeave} {...pointerHandlers}>
      <GroupWindow
        ariaLabel="Activity"
        name={`groups.activity.${groupId}`}
        rows={rows}
        offset={offset}
        total={total}
        onOffset={setRequestedOffset}
        rowKey={rowKey}
        renderRow={renderRow}
        scrollParent={scrollParent}
      />
    </div>
  )
}
