import { useQuery } from '@tanstack/react-query'
import { conversationListSchema, type QiroThread, qiroThreadSchema } from '@zenqo/contracts/chat/conversations.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'

export const QIRO_THREAD_STALE_MS = 300_000
export const UNTITLED_CONVERSATION = 'Untitled conversation'

/** The first element of the key of every query that a rename or a delete makes stale. */
export const CONVERSATIONS_KEY = 'conversations'

const NOT_LINKED: QiroThread = { conversationId: null, linked: false }

export const fetchConversations = (limit: number, signal: AbortSignal) =>
  callServer(`/api/chat/conversations?limit=${limit}`, { signal, schema: conversationListSchema })

/** The conversation that the user holds by text message. */
export function useQiroThread(enabled = true): QiroThread {
  const scope = useDashboardScope()
  const { data } = useQuery({
    queryKey: ['qiro-thread', scope?.userId, scope?.workspaceId],
    queryFn: ({ signal }) => callServer('/api/chat/qiro-thread', { signal, schema: qiroThreadSchema }),
    enabled: enabled && scope !== null,
    staleTime: QIRO_THREAD_STALE_MS,
  })
  return data ?? NOT_LINKED
}
