import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { errorStatus } from '@zenqo/hooks/server/server-error.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { useCallback } from 'react'
import type { InboxRowAction } from '../rows/row-action.ts'

const CLOSE_PATH = '/api/qiro/ledger/close'
const FAILURE_CODES = new Map<number | null, string>([
  [401, 'AUTH_REQUIRED'],
  [409, 'CONFLICT'],
])

/** Something that the user owes in a conversation. */
interface OpenLoop {
  id: string
  threadId: string
  title: string
}

const openLoopsSql = ({ userId, workspaceId }: AccountScope) => sql<OpenLoop>`
  SELECT id::text, thread_id::text AS "threadId", title FROM ledger_items
  WHERE user_id = ${userId} AND workspace_id = ${workspaceId}
    AND direction = 'you_owe' AND status = 'open' AND thread_id IS NOT NULL`

/** Changes nothing locally: the loop leaves its row by replication. */
async function closeLoop(scope: AccountScope | null, { id, threadId }: OpenLoop) {
  if (!scope) return { ok: false, code: 'AUTH_REQUIRED' }
  try {
    await callServer(CLOSE_PATH, { scope, body: { loopId: id, threadId } })
    return { ok: true }
  } catch (error) {
    return { ok: false, code: FAILURE_CODES.get(errorStatus(error)) ?? 'UNAVAILABLE' }
  }
}

/** Returns a function that lists a conversation's "Done" actions, one for each of its open loops. */
export function useLoopActions(enabled: boolean): (conversationId: string) => InboxRowAction[] {
  const scope = useDashboardScope()
  const { data: loops } = useRows(given => (enabled ? openLoopsSql(given) : null), {
    acquisitions: tableAcquisitions('ledger_items'),
  })
  return useCallback(
    conversationId =>
      loops
        .filter(({ threadId }) => threadId === conversationId)
        .map((loop, _, own) => ({
          key: `done:${loop.id}`,
          label: own.length === 1 ? 'Done' : `Done: ${loop.title}`,
          isLabelNoVerb: true,
          // Not the plain tick, which is Archive's and stands next to it.
          icon: 'status.success',
          tone: 'success',
          onClick: () => closeLoop(scope, loop),
        })),
    [loops, scope],
  )
}
