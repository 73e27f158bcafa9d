import { skipToken, useQuery, useQueryClient } from '@tanstack/react-query'
import type { HandleChannel, HandleCorrection, IdentityHandleView } from '@zenqo/contracts/identity-handles.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { errorStatus } from '@zenqo/hooks/server/server-error.ts'
import { useRef, useState } from 'react'
import { correctHandle, handleViewOptions, invalidateHandle, type WriteFailure } from './identity-handles.ts'

const IDLE = { queryKey: ['identity-handle'], queryFn: skipToken } as const

export type HandleIdentity = ReturnType<typeof useHandleIdentity>

/**
 * Whom an address or number belongs to, and the way to correct that. A failed read keeps the last view. Where the mirror
 * names a contact by now, a cached view without that contact may be from before, and the server is asked again.
 */
export function useHandleIdentity(channel: HandleChannel, value: string | null, mirroredContactId?: string) {
  const scope = useDashboardScope()
  const cache = useQueryClient()
  const handle = value?.trim() ? { channel, value } : null
  const mayBeOutdated = (view: IdentityHandleView | undefined) =>
    mirroredContactId !== undefined && view?.contactId !== mirroredContactId
  const query = useQuery<IdentityHandleView>({
    ...(scope && handle ? handleViewOptions(scope, handle) : IDLE),
    refetchOnMount: ({ state }) => (mayBeOutdated(state.data) ? 'always' : true),
  })
  const view = (mayBeOutdated(query.data) && !query.isFetchedAfterMount ? null : query.data) ?? null
  const [busy, setBusy] = useState(false)
  // The state alone would let two clicks of one render through.
  const isSending = useRef(false)

  function retry() {
    if (scope && handle) invalidateHandle(cache, scope, handle)
  }

  async function correct(action: HandleCorrection['action'], contactId?: string): Promise<'ok' | WriteFailure> {
    if (!scope || !view || isSending.current) return 'failed'
    isSending.current = true
    setBusy(true)
    const { kind } = await correctHandle(cache, scope, {
      ...view.handle,
      expectedRevision: view.revision,
      action,
      contactId,
    })
    // The server may hold the handle in another form than it was asked for.
    if ((kind === 'ok' || kind === 'conflict') && view.handle.value !== value) retry()
    isSending.current = false
    setBusy(false)
    return kind
  }

  function status() {
    if (!scope || !handle) return 'idle'
    if (query.error) return errorStatus(query.error) === 401 ? 'unauthorized' : 'unavailable'
    return view ? 'ready' : 'loading'
  }
  return { status: status(), view, refreshing: query.isFetching && view !== null, busy, correct, retry }
}
