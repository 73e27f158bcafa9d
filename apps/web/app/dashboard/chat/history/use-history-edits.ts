import { useQueryClient } from '@tanstack/react-query'
import { record } from '@zenqo/contracts/json.ts'
import { systemTime } from '@zenqo/contracts/time.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { callServer, type ServerRequest } from '@zenqo/hooks/server/call-server.ts'
import { errorStatus } from '@zenqo/hooks/server/server-error.ts'
import { UNDO_ENDS } from '@zenqo/hooks/undo-ends.ts'
import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { memberFiles } from '../../chat-session/member-files.ts'
import { browserTranscriptStore } from '../../chat-session/transcript-store.ts'
import { CONVERSATIONS_KEY } from '../conversation-queries.ts'
import { createHistoryEdits, type HistoryServer } from './history-edits.ts'

/** Renames and deletes, shown at once. Leaving the view or closing the window ends the time to undo. */
export function useHistoryEdits() {
  const scope = useDashboardScope()
  const cache = useQueryClient()
  const edits = useMemo(() => {
    const pathOf = (id: string) => `/api/chat/${encodeURIComponent(id)}`
    const read = (id: string) => callServer(pathOf(id), { scope })
    const isGone = (id: string) =>
      read(id).then(
        () => false,
        error => errorStatus(error) === 404,
      )
    const hasTitle = async (id: string, title: string) => record(record(await read(id))?.conversation)?.title === title

    /** `isMade` tells after a failure whether only the answer was lost. */
    async function change(id: string, request: ServerRequest, isMade: () => Promise<boolean>) {
      try {
        await callServer(pathOf(id), { ...request, scope })
      } catch {
        const wasOnlyAnswerLost = await isMade().catch(() => false)
        if (!wasOnlyAnswerLost) return false
      }
      void cache.invalidateQueries({ queryKey: [CONVERSATIONS_KEY] })
      return true
    }
    const server: HistoryServer = {
      rename: (id, title) => change(id, { method: 'PATCH', body: { title } }, () => hasTitle(id, title)),
      remove(id, keepalive) {
        if (scope) void browserTranscriptStore.forget(scope, id)
        memberFiles.take(id)
        return change(id, { method: 'DELETE', keepalive }, () => isGone(id))
      },
    }
    return createHistoryEdits(server, systemTime)
  }, [scope, cache])

  useEffect(() => {
    for (const event of UNDO_ENDS) window.addEventListener(event, edits.flush)
    return () => {
      for (const event of UNDO_ENDS) window.removeEventListener(event, edits.flush)
      edits.flush()
    }
  }, [edits])

  return { ...edits, state: useSyncExternalStore(edits.subscribe, edits.getState) }
}
