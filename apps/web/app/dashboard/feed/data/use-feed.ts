import { isUuid } from '@zenqo/contracts/fields.ts'
import { idAcquisitions, tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useQueryAcquisitions } from '@zenqo/hooks/live-read/use-query-acquisitions.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useIdentityDirectory } from '@zenqo/hooks/records/use-identity-directory.ts'
import { useMemo } from 'react'
import { useStableTimestamp } from '../../lists/stable-timestamp.ts'
import { feedWindowSql, type FeedWindowSnapshot } from './feed-sql.ts'
import type { FeedFilter } from './filters.ts'
import { referenceKeys } from './references.ts'
import { useFeedReferenceSearch } from './use-feed-reference-search.ts'

const EMPTY_SNAPSHOT: FeedWindowSnapshot = {
  rows: [],
  total: 0,
  target_id: null,
  target_index: null,
  target_member_index: null,
  target_reference: null,
  newest_unpinned: null,
  new_count: 0,
}

/** A window of a filter's feed, from `offset` on. Related rows and missing contacts are loaded for its entries. */
export function useFeed(filter: FeedFilter, offset: number, highlightedId: string | null, viewedTop: string | null) {
  const nowMs = useStableTimestamp()
  const target = isUuid(highlightedId) ? highlightedId : null
  useIdentityDirectory('user_companies')
  const read = useRows(scope => feedWindowSql({ scope, filter, nowMs }, target, viewedTop, offset), {
    window: { key: `feed ${filter}`, offset },
    isEmpty: ([snapshot]) => !snapshot?.total,
    acquisitions: [
      ...tableAcquisitions('feed_events', 'snoozed_items'),
      { table: 'feed_events', acquisition: { kind: 'current' } },
      ...idAcquisitions('feed_events', [target]),
    ],
  })
  const snapshot = read.data[0] ?? EMPTY_SNAPSHOT

  const { keys, missingContacts } = useMemo(() => {
    const { rows, target_reference: reference } = snapshot
    return {
      keys: referenceKeys(reference ? [...rows, reference] : rows),
      missingContacts: rows.filter(row => row.contact_row_id === null).map(row => row.contact_id),
    }
  }, [snapshot])
  const search = useFeedReferenceSearch(keys)
  const related = useQueryAcquisitions(idAcquisitions('feed_events', search.data ?? []))
  const contacts = useQueryAcquisitions(idAcquisitions('contacts', missingContacts))

  const readError = read.error ?? related.error ?? contacts.error

  // The previous snapshot stays while the one for a new target is read; its positions are another event's.
  const isForTarget = snapshot.target_id === target
  const isSearching = keys.length > 0 && (search.isPending || search.isFetching)
  return {
    ...snapshot,
    /** The offset of `rows`, which lags behind the wanted one. */
    offset: read.windowOffset ?? offset,
    target_index: isForTarget ? snapshot.target_index : null,
    target_member_index: isForTarget ? snapshot.target_member_index : null,
    isLoading: read.isLoading,
    isAcquiring: read.isAcquiring || related.isLoading || contacts.isLoading || isSearching || !isForTarget,
    error: readError ?? search.error,
    /** What to tell the user. A read's own message is about requests and SQL. */
    problem: readError ? 'Your feed could not refresh.' : (search.error?.message ?? null),
    refetch() {
      if (keys.length > 0) void search.refetch()
      related.retry()
      contacts.retry()
      return read.refetch()
    },
  }
}
