import { useQuery } from '@tanstack/react-query'
import { groupContextSchema } from '@zenqo/contracts/group-context.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'

const CONTEXT_TIMEOUT_MS = 10_000
const REFRESH_ERROR = 'Suggested groups could not refresh.'

/** The groups that the server suggests. A failed refresh keeps those already shown. */
export function useGroupContext() {
  const scope = useDashboardScope()
  const { data, isError, isFetching, refetch } = useQuery({
    queryKey: ['group-context', scope?.userId, scope?.workspaceId],
    enabled: scope !== null,
    staleTime: 0,
    // A hidden view counts as unused, and must come back with its rows.
    gcTime: Number.POSITIVE_INFINITY,
    async queryFn({ signal }) {
      const request = { schema: groupContextSchema, timeoutMs: CONTEXT_TIMEOUT_MS, signal }
      const context = await callServer('/api/groups/context', request)
      if (context.userId !== scope?.userId || context.workspaceId !== scope.workspaceId) {
        throw new Error('The suggested groups belong to another account')
      }
      return context
    },
  })
  return { data: data ?? null, error: isError && !isFetching ? REFRESH_ERROR : null, retry: () => refetch() }
}
