import { useQuery } from '@tanstack/react-query'
import { tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { chatConversationDisplay } from '@zenqo/local-db/display/chat-conversation.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { useMemo } from 'react'
import { fetchConversations, QIRO_THREAD_STALE_MS, useQiroThread } from '../conversation-queries.ts'

const LIMIT = 100

export interface HistoryRow {
  id: string
  title: string | null
  updatedAt: string
}

/** The lower-cased ids of the texting threads, which the history leaves out while a phone is linked. */
export function useHistoryHiddenIds(): ReadonlySet<string> {
  const { linked, conversationId } = useQiroThread()
  const { data: excludedIds } = useQuery({
    queryKey: ['history-excluded-ids'],
    queryFn: async ({ signal }) => (await fetchConversations(1, signal)).excludedIds,
    enabled: linked,
    staleTime: QIRO_THREAD_STALE_MS,
  })
  return useMemo(() => {
    const ids = linked ? [...(excludedIds ?? []), conversationId] : []
    return new Set(ids.flatMap(id => id?.toLowerCase() ?? []))
  }, [linked, conversationId, excludedIds])
}

/** The newest conversations in the mirror. */
export function useConversations(hiddenIds: ReadonlySet<string>) {
  const { data, isLoading, error, refetch } = useRows(
    ({ userId, workspaceId }) => sql<Row>`
      SELECT id, title, is_archived, created_at, updated_at FROM chat_conversations
      WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND is_archived = 0
      ORDER BY updated_at DESC, id LIMIT ${LIMIT + hiddenIds.size}`,
    { acquisitions: tableAcquisitions('chat_conversations') },
  )
  const conversations = useMemo(
    () =>
      data
        .flatMap(row => chatConversationDisplay(row) ?? [])
        .filter(({ id }) => !hiddenIds.has(id.toLowerCase()))
        .slice(0, LIMIT)
        .map(({ id, title, updatedAt }): HistoryRow => ({ id, title: title || null, updatedAt })),
    [data, hiddenIds],
  )
  return { conversations, isLoading, error, refetch }
}
