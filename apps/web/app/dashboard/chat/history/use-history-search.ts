import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { conversationSearchSchema } from '@zenqo/contracts/chat/conversations.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { after } from '@zenqo/ui/loading/after.ts'
import { useEffect, useState } from 'react'
import { CONVERSATIONS_KEY } from '../conversation-queries.ts'

const HISTORY_SEARCH_DEBOUNCE_MS = 250
const HISTORY_SEARCH_MIN_CHARS = 2
const SEARCH_STALE_MS = 30_000

export type HistorySearch = ReturnType<typeof useHistorySearch>

export function useHistorySearch(text: string) {
  const typed = text.trim()
  const [query, setQuery] = useState(typed)
  useEffect(() => after(HISTORY_SEARCH_DEBOUNCE_MS, () => setQuery(typed)), [typed])

  const enabled = query.length >= HISTORY_SEARCH_MIN_CHARS
  const { data, isError } = useQuery({
    queryKey: [CONVERSATIONS_KEY, 'search', query],
    queryFn: ({ signal }) =>
      callServer(`/api/chat/search?q=${encodeURIComponent(query)}&surface=app`, {
        signal,
        schema: conversationSearchSchema,
      }),
    enabled,
    staleTime: SEARCH_STALE_MS,
    placeholderData: keepPreviousData,
  })
  const active = typed.length >= HISTORY_SEARCH_MIN_CHARS
  return { active, failed: active && typed === query && isError, data: (active && enabled && data) || null }
}
