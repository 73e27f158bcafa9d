/*
 * Chooses between a full-page state and the scrolling list of groups. An empty hub shows an error,
 * loading rows or a retry message, in that order, and never the children. Otherwise the pinned
 * groups come first, then a window over the other groups, then the children, all inside one scroll
 * area whose element is handed to the window.
 */
import type { ReactNode } from 'react'
import { groupHref } from '../../navigation/addresses.ts'
import { useLocalRouter } from '../../navigation/router.ts'
import type { useGroupContext } from '../data/use-group-context.ts'
import type { GroupHubItem } from '../data/use-groups-hub.ts'
import { GroupRow } from '../list/group-row.tsx'
import { GroupWindow } from '../list/group-window.tsx'
import { GroupsLoadingRows, RetryState } from '../list/list-states.tsx'
import { ScrollBody } from '../list/scroll-body.tsx'
import type { Hub } from './use-hub.ts'

const STATES = {
  failed: { title: 'Groups could not load', body: 'Your groups are still saved. Try loading them again.' },
  offline: { title: 'Groups could not load.', body: 'Connect again to load Top 20 and Nurture.' },
  syncing: {
    title: 'Your groups are syncing.',
    body: 'Top 20 and Nurture will appear when your saved groups finish syncing.',
  },
}

export interface HubBodyProps {
  hub: Hub
  context: ReturnType<typeof useGroupContext>
  /** Follows the rows, when there are any. */
  children: ReactNode
}

/**
 * Defined outside the component so that its identity is stable: GroupWindow recomputes its row ids
 * whenever this function changes.
 */
const groupKey = (group: GroupHubItem) => group.id

export function HubBody({ hub, context, children }: HubBodyProps) {
  const router = useLocalRouter()
  if (hub.isEmpty) {
    if (hub.error) return <RetryState {...STATES.failed} onRetry={hub.retry} />
    if (hub.isLoading) return <GroupsLoadingRows />
    // Both are retried because the message depends on the context's error, while the groups come
    // from the hub.
    const retry = () => Promise.all([context.retry(), hub.retry()])
    // An empty hub that has neither failed nor is loading is taken as not yet synced, or as
    // offline when the context has an error. It is not shown as a user without groups.
    return <RetryState {...(context.error ? STATES.offline : STATES.syncing)} onRetry={retry} />
  }

  // Items hold only the loaded window, whereas total covers the whole list. The window is
  // therefore drawn by total, even when no row of it is loaded yet.
  const { items, offset, total } = hub.ordinary
  const renderGroup = (group: GroupHubItem) => (
    <GroupRow key={group.id} group={group} onActivate={() => router.push(groupHref(group.id))} />
  )
  return (
    <ScrollBody>
      {scrollParent => (
        <>
          {hub.pinned.map(renderGroup)}
          {total > 0 && (
            <GroupWindow
              ariaLabel="Groups"
              name="groups.hub"
              rows={items}
              offset={offset}
              total={total}
              onOffset={hub.setOffset}
              rowKey={groupKey}
              renderRow={renderGroup}
              scrollParent={scrollParent}
            />
          )}
          {/* Otherwise it would stand where the other groups are about to. */}
          {!hub.ordinary.isLoading && children}
        </>
      )}
    </ScrollBody>
  )
}
