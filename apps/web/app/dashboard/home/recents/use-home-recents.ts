import { useQuery } from '@tanstack/react-query'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { CONVERSATIONS_KEY, fetchConversations } from '../../chat/conversation-queries.ts'
import { homeRecents } from './recent-rows.ts'

const HOME_RECENTS_FETCH = 12
const HOME_RECENTS_POLL_MS = 15_000

/** Read again whenever the block comes back, since a conversation was probably held meanwhile, and polled while it shows. */
export function useHomeRecents(isShown: boolean) {
  const scope = useDashboardScope()
  const { data, isFetched } = useQuery({
    queryKey: [CONVERSATIONS_KEY, 'home-recents', scope?.userId, scope?.workspaceId],
    queryFn: async ({ signal }) => homeRecents((await fetchConversations(HOME_RECENTS_FETCH, signal)).conversations),
    enabled: isShown && scope !== null,
    staleTime: 0,
    // A hidden view counts as unused, and must come back with its rows.
    gcTime: Number.POSITIVE_INFINITY,
    refetchInterval: HOME_RECENTS_POLL_MS,
  })
  return { rows: data ?? null, isLoading: !isFetched }
}
