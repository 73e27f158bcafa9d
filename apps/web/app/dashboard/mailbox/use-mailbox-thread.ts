import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { idAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { followAcquisition } from '@zenqo/hooks/live-read/follow-acquisition.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { useIdentityAcquisition } from '@zenqo/hooks/records/use-identity-acquisition.ts'
import type { Acquisition } from '@zenqo/local-db/replication/slices/acquisition.ts'
import { useMemo, useState } from 'react'
import { displayRows, type ProjectionIdentity, projectThreadJoiningDrafts } from './thread-projection.ts'
import { listThreadIds } from './threads/list-thread-ids.ts'
import { threadMailboxSql, threadWindowStart } from './threads/thread-queries.ts'

const TABLE = 'mailbox_messages'
/** The thread is fetched by its conversation, to which a reply that isn't sent yet doesn't belong. */
const DRAFTS = { table: TABLE, acquisition: { kind: 'inbox', folder: 'drafts' } as const }
const NEVER_ABORTED = new AbortController().signal

/** The part of a thread that is loaded. Positions count its messages from 0, oldest first. */
export interface ThreadWindow {
  total: number
  seedIndex: number
  /** By position: the window's messages, the seed, and the first and the newest message. */
  ids: ReadonlyMap<number, string>
  /** Moves the window so that it holds this position. */
  setStart: (position: number) => void
}

export type MailboxThread = ReturnType<typeof useMailboxThread>

const threadAcquisition = (threadId: string, isTrashed: boolean): Acquisition => ({
  kind: 'thread',
  threadId,
  ...(isTrashed && { includeTrashed: true }),
})

/** The thread of a message, a window at a time. What the mirror lacks of it is fetched. */
export function useMailboxThread(seedId: string, identities: readonly ProjectionIdentity[]) {
  const scope = useDashboardScope()
  const { db } = useLocalDb()
  const key = `${scope?.userId}:${scope?.workspaceId}:${seedId}`
  const [moved, setMoved] = useState<{ key: string; start: number } | null>(null)
  const start = moved?.key === key ? moved.start : null
  const read = useRows(owner => threadMailboxSql(owner, seedId, start), {
    window: { key, offset: start ?? 0 },
    acquisitions: [...idAcquisitions(TABLE, [seedId]), DRAFTS],
  })

  const { seed, conversationId, ids, projection } = useMemo(() => {
    const rows = displayRows(read.data)
    const seedRow = rows.find(({ id }) => id === seedId) ?? null
    const includeTrashed = seedRow?.folder === 'trash'
    return {
      seed: seedRow,
      conversationId: read.data.find(({ id }) => id === seedId)?.conversation_id ?? null,
      ids: new Map(read.data.flatMap(({ position, id }) => (position === null ? [] : [[position, id] as const]))),
      projection: projectThreadJoiningDrafts({ rows, seedId, identities, includeTrashed, membersResolved: true }),
    }
  }, [read.data, seedId, identities])

  const threadId = conversationId ?? seed?.threadId
  const acquisition = threadId ? threadAcquisition(threadId, seed?.folder === 'trash') : null
  const fetching = useIdentityAcquisition(TABLE, acquisition, true)

  const [summary] = read.data
  const window: ThreadWindow = {
    total: summary?.total_count ?? 0,
    seedIndex: summary?.seed_index ?? 0,
    ids,
    setStart(position) {
      const next = threadWindowStart(position)
      if (next !== (start ?? summary?.window_offset)) setMoved({ key, start: next })
    },
  }

  return {
    projection,
    conversationId,
    seed,
    window,
    isLoading: !seed && read.isLoading,
    acquiring: read.isAcquiring || fetching.loading,
    error: read.error ?? fetching.error,
    async refetch() {
      fetching.retry()
      await read.refetch()
    },
    /** Fetches the whole thread, then runs the operation for each message in turn. A failure stops it there. */
    async applyToThread(operation: (messageId: string) => Promise<void>) {
      if (!db || !scope) throw new Error('Local database is not open')
      if (acquisition) await followAcquisition(db, { table: TABLE, acquisition }, NEVER_ABORTED, true)
      for (const id of await listThreadIds(db, scope, seedId)) await operation(id)
    },
  }
}
