import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import type { KeptTranscriptMeta } from '../../../session/chat-transcripts.ts'
import { readCanonicalHistory } from '../history/canonical-history.ts'
import type { TranscriptKeep } from '../transcript-store.ts'

const WARM_TRANSCRIPTS = 8
const WARM_CONCURRENCY = 2
/** A copy fetched this soon after the last update may have caught a turn in mid-answer. */
const MID_TURN_WINDOW_MS = 15 * 60_000

const OWN_ARCHIVED_SQL = `
  SELECT id::text FROM chat_conversations
  WHERE user_id = $1 AND workspace_id = $2 AND is_archived = 1 AND id::text = ANY (string_to_array($3, ','))`
const OWN_RECENT_SQL = `
  SELECT id::text, updated_at FROM chat_conversations
  WHERE user_id = $1 AND workspace_id = $2 AND is_archived = 0
  ORDER BY updated_at DESC, id LIMIT $3`

export function transcriptNeedsWarming(kept: KeptTranscriptMeta | undefined, updatedAt: number): boolean {
  if (!kept || kept.updatedAt === null) return true
  return kept.updatedAt < updatedAt || kept.fetchedAt < updatedAt + MID_TURN_WINDOW_MS
}

export interface WarmupOptions {
  db: Pick<LocalDb, 'query'>
  keep: TranscriptKeep
  openConversationId: () => string | null
  signal: AbortSignal
}

/** Refreshes the copies of the newest conversations, and returns their ids. */
export async function warmKeptTranscripts(options: WarmupOptions): Promise<string[]> {
  const { db, keep, signal } = options
  const { store, owner } = keep
  const scope = [owner.userId, owner.workspaceId]
  const kept = new Map((await store.list(owner)).map(meta => [meta.conversationId, meta]))
  if (kept.size > 0 && !signal.aborted) {
    const archived = await db.query<{ id: string }>(OWN_ARCHIVED_SQL, [...scope, [...kept.keys()].join(',')])
    for (const { id } of archived.rows) await store.forget(owner, id)
  }
  if (signal.aborted) return []

  const recent = await db.query<{ id: string; updated_at: Date | string }>(OWN_RECENT_SQL, [...scope, WARM_TRANSCRIPTS])
  const queue = recent.rows.filter(row => transcriptNeedsWarming(kept.get(row.id), new Date(row.updated_at).getTime()))
  const warmed: string[] = []

  async function readQueue() {
    for (;;) {
      await whenVisible(signal)
      const id = queue.shift()?.id
      if (!id || signal.aborted) return
      if (id === options.openConversationId()) continue
      // A conversation that fails here is read again when the user opens it.
      if (await readCanonicalHistory({ id, signal, keep }).catch(() => null)) warmed.push(id)
    }
  }
  await Promise.all(Array.from({ length: WARM_CONCURRENCY }, readQueue))
  return warmed
}

function whenVisible(signal: AbortSignal): Promise<void> {
  return new Promise(resolve => {
    const listening = new AbortController()
    const check = () => {
      if (document.visibilityState !== 'visible' && !signal.aborted) return
      listening.abort()
      resolve()
    }
    document.addEventListener('visibilitychange', check, { signal: listening.signal })
    signal.addEventListener('abort', check, { signal: listening.signal })
    check()
  })
}
