import { useQuery } from '@tanstack/react-query'
import { uuid } from '@zenqo/contracts/fields.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { z } from 'zod'
import { withQuery } from '../navigation/addresses.ts'

const FRESH_MS = 30_000
const REFETCH_INTERVAL_MS = 60_000

export type ContactMailSearchResult = z.infer<typeof contactMailSearchResult>
const contactMailSearchResult = z.object({ ids: z.array(uuid).max(50), hasMore: z.boolean() })

/** The ids of a contact's newest mail as the server knows them, so that exactly those can be acquired. */
export function useContactMailboxSearch(contactId: string | null, limit: number) {
  const scope = useDashboardScope()
  return useQuery({
    queryKey: ['contact-mail', scope?.userId, scope?.workspaceId, contactId, limit],
    queryFn: ({ signal }) =>
      callServer(withQuery('/api/mail/contact-context', { contactId, limit: String(limit) }), {
        schema: contactMailSearchResult,
        signal,
      }).catch((cause: unknown) => {
        throw new Error('Contact mail could not refresh', { cause })
      }),
    enabled: scope !== null && contactId !== null,
    staleTime: FRESH_MS,
    refetchInterval: REFETCH_INTERVAL_MS,
    refetchOnWindowFocus: true,
    refetchOnReconnect: true,
  })
}
