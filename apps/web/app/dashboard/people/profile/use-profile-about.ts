import { useQuery, useQueryClient } from '@tanstack/react-query'
import { decodeIdentityText } from '@zenqo/contracts/identity-text.ts'
import { ProfileAboutResponseSchema } from '@zenqo/contracts/profile-about.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'

function useAboutKey(contactId: string) {
  const scope = useDashboardScope()
  return ['profile-about', scope?.userId, scope?.workspaceId, contactId]
}

/** Asks on every mount, and aborts on unmount. The last details stay while a request runs or after it failed. */
export function useProfileAbout(contactId: string) {
  const { data, isFetching, isError, refetch } = useQuery({
    queryKey: useAboutKey(contactId),
    async queryFn({ signal }) {
      const { about } = await callServer(`/api/profile/${contactId}/about`, {
        schema: ProfileAboutResponseSchema,
        signal,
      })
      return decodeIdentityText(about)
    },
    staleTime: 0,
    retry: false,
  })
  return { about: data ?? null, isPending: isFetching, hasFailed: isError && !isFetching, retry: () => void refetch() }
}

export function useRefreshProfileAbout(contactId: string): () => void {
  const cache = useQueryClient()
  const queryKey = useAboutKey(contactId)
  return () => void cache.invalidateQueries({ queryKey })
}
