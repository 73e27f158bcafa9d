/*
 * Caches the reference search by user, workspace and keys, so that accounts don't share answers.
 */
import { useQuery } from '@tanstack/react-query'
import type { FeedReferenceKey } from '@zenqo/contracts/feed-references.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { searchFeedReferences } from './references.ts'

const FRESH_MS = 30_000
const KEEP_MS = 60_000

export function useFeedReferenceSearch(keys: readonly FeedReferenceKey[]) {
  const scope = useDashboardScope()
  // Query keys are compared by content, and the order of an array counts. The sorted list from
  // `referenceKeys` thus gives the same set of keys the same cache entry.
  return useQuery({
    queryKey: ['feed-references', scope?.userId, scope?.workspaceId, keys],
    enabled: scope !== null && keys.length > 0,
    staleTime: FRESH_MS,
    gcTime: KEEP_MS,
    refetchOnWindowFocus: true,
    refetchOnReconnect: true,
    queryFn: ({ signal }) =>
      searchFeedReferences(keys, scope!, body => callServer('/api/feed/references', { body, signal })),
  })
}
