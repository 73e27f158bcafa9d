import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import { defaultAcquisition } from '@zenqo/local-db/replication/asking/default-acquisition.ts'
import { requestAcquisition } from '@zenqo/local-db/replication/asking/request-acquisition.ts'
import { useEffect, useEffectEvent } from 'react'
import type { TranscriptKeep } from '../transcript-store.ts'
import type { WarmupOptions } from './warm-transcripts.ts'

const IDLE_TIMEOUT_MS = 10_000
const CONVERSATIONS = 'chat_conversations'

/** Warms the kept transcripts once the page is idle. */
export function useTranscriptWarmup(db: LocalDb | null, keep: TranscriptKeep | null, conversationId: string | null) {
  const readOpenConversation = useEffectEvent(() => conversationId)
  useEffect(() => {
    if (!db || !keep) return
    const controller = new AbortController()
    const options = { keep, signal: controller.signal, openConversationId: () => readOpenConversation() }
    // Without warm copies, conversations only open a little later.
    const callback = requestIdleCallback(() => void warmUp(db, options).catch(() => {}), { timeout: IDLE_TIMEOUT_MS })
    return () => {
      cancelIdleCallback(callback)
      controller.abort()
    }
  }, [db, keep])
}

async function warmUp(db: LocalDb, options: Omit<WarmupOptions, 'db'>) {
  const acquisition = defaultAcquisition(CONVERSATIONS)
  if (acquisition) await requestAcquisition(db, CONVERSATIONS, acquisition, { signal: options.signal })
  const { warmKeptTranscripts } = await import('./warm-transcripts.ts')
  await warmKeptTranscripts({ db, ...options })
}
