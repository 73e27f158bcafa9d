import { useQueryClient } from '@tanstack/react-query'
import { systemTime } from '@zenqo/contracts/time.ts'
import { useLease } from '@zenqo/hooks/live-read/use-lease.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import { useEffect, useLayoutEffect, useMemo, useSyncExternalStore, type ReactNode } from 'react'
import { reportHandledError } from '../../telemetry/monitoring.ts'
import { useIsForegroundDone } from '../../window/startup-session.tsx'
import { useCanonicalRetry } from './history/use-canonical-retry.ts'
import { useTranscriptWarmup } from './kept/use-transcript-warmup.ts'
import { desktopLocalToolBridge } from './local-tools/bridge.ts'
import { memberFiles } from './member-files.ts'
import { createAgentChatSession, type AgentChatSession } from './session/chat-session.ts'
import { useWorkingSelection } from './session/use-working-selection.ts'
import { storeOf } from './storage/key-value-store.ts'
import { browserTranscriptStore, type TranscriptKeep } from './transcript-store.ts'
import { AgentChatContext, useAgentChatState } from './use-agent-chat.ts'
import { useHeardVoiceMessages } from './use-heard-voice-messages.ts'
import { hasUnsentRecordings, voiceOutbox } from './voice-outbox.ts'

/**
 * Gives all screens one conversation with the assistant. Another account or database gets a new, empty session.
 * The session object is replaced rather than the tree remounted, which would close every dialog.
 */
export function AgentChatProvider({ userId, workspaceId, children }: AccountScope & { children: ReactNode }) {
  const queryClient = useQueryClient()
  const { lease, canRead } = useLease()
  const db = lease?.db ?? null
  const keep = useMemo(() => ({ store: browserTranscriptStore, owner: { userId, workspaceId } }), [userId, workspaceId])
  const session = useMemo(
    () =>
      createAgentChatSession({
        scope: keep.owner,
        hasAccess: () => db?.admission.accessState === 'active',
        db,
        queryClient,
        keep,
        host: { bridge: desktopLocalToolBridge(), time: systemTime },
        storage: storeOf('localStorage'),
        windowStorage: storeOf('sessionStorage'),
        reportError: reportHandledError,
      }),
    [keep, db, queryClient],
  )
  useLayoutEffect(() => session.open(), [session])
  const readable = canRead ? lease : null
  useEffect(() => {
    if (readable) session.resume()
  }, [session, readable])
  // The database answers one query at a time, and the first screen's rows come first.
  const isForegroundDone = useIsForegroundDone()
  useEffect(() => {
    if (!isForegroundDone || !readable) return
    return session.followGroupFills()
  }, [isForegroundDone, readable, session])

  return (
    <AgentChatContext value={session}>
      <SessionUpkeep session={session} db={canRead ? db : null} keep={keep} />
      {children}
    </AgentChatContext>
  )
}

/** A component of its own, so that following the chat and the route renders nothing else. */
function SessionUpkeep({ session, db, keep }: { session: AgentChatSession; db: LocalDb | null; keep: TranscriptKeep }) {
  const chat = useAgentChatState()
  const { messages, status, conversationId } = chat
  useWorkingSelection(session)
  useCanonicalRetry(messages, status === 'idle', session.dispatch.reconcileConversation)
  useTranscriptWarmup(db, keep, conversationId)
  useHeardVoiceMessages(chat, session.dispatch)
  // Recordings and attached files live in memory, also those of conversations that aren't open.
  const hasRecordings = useSyncExternalStore(voiceOutbox.subscribe, hasUnsentRecordings)
  const hasFiles = useSyncExternalStore(memberFiles.subscribe, () => memberFiles.getState().length > 0)
  return hasRecordings || hasFiles ? <div hidden data-unsaved-input="" /> : null
}
