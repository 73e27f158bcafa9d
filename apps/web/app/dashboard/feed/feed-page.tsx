import { useCallback, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { FEED_HREF } from '../navigation/addresses.ts'
import { RetainedViews } from '../navigation/retained-views.tsx'
import { useRouteStateRegistration } from '../navigation/route-state.ts'
import { useLocalRouter, useSearchParams } from '../navigation/router.ts'
import { Page } from '../pieces/page.tsx'
import { HeaderSearchTrigger } from '../pieces/header-search-trigger.tsx'
import { type FeedFilter, isFeedFilter } from './data/filters.ts'
import { FeedFilterMenu } from './screen/feed-filter-menu.tsx'
import { FeedView, type FeedViewHandle } from './screen/feed-view.tsx'

/** What is new about the people and companies that the user knows. Each filter keeps its own view. */
export default function FeedPage() {
  const view = useRef<FeedViewHandle>(null)
  const [filter, setFilter] = useState<FeedFilter>('all')
  useRouteStateRegistration({
    key: 'feed.filter',
    capture: () => filter,
    restore: saved => isFeedFilter(saved) && setFilter(saved),
  })

  const [highlightedId, setHighlightedId] = useState<string | null>(null)
  const endHighlight = useCallback(() => setHighlightedId(null), [])
  const linkedId = useSearchParams().get('event')
  // The page stays mounted, so the notice that a linked item is unavailable would still be there at the next visit.
  // It is cleared on showing: an update made on hiding has low priority, and could land after the next link.
  const onShown = useEffectEvent(() => {
    if (!linkedId) endHighlight()
  })
  // oxlint-disable-next-line react/set-state-in-effect -- only an effect learns that the page is shown again
  useLayoutEffect(() => onShown(), [])
  const { replace } = useLocalRouter()
  if (linkedId && (filter !== 'all' || highlightedId !== linkedId)) {
    setFilter('all')
    setHighlightedId(linkedId)
  }
  useEffect(() => {
    if (linkedId) replace(FEED_HREF, { scroll: false })
  }, [linkedId, replace])

  function choose(next: FeedFilter) {
    view.current?.scrollToTop()
    setHighlightedId(null)
    setFilter(next)
  }
  const controls = (
    <div className="flex gap-1">
      <HeaderSearchTrigger />
      <FeedFilterMenu filter={filter} onChoose={choose} />
    </div>
  )
  return (
    <Page title="Feed" trailing={controls}>
      <RetainedViews activeKey={filter} securityKey={null}>
        <FeedView ref={view} filter={filter} highlightedId={highlightedId} onHighlightEnd={endHighlight} />
      </RetainedViews>
    </Page>
  )
}
