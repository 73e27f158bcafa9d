/*
 * Maps a conversation's pending outbox entries to transcript rows, each a voice bubble in a user
 * message with empty text. Retrying hands the entry's key to delivery again, and deleting takes
 * the entry out of the outbox.
 */
import { useEffect, useMemo } from 'react'
import {
  usePendingVoiceMessages,
  viewVoiceMessages,
  voiceOutbox,
  type VoiceOutboxEntry,
} from '../../chat-session/voice-outbox.ts'
import { toChatMessageView, UNSENT_ID_PREFIX, type TranscriptEntry } from '../transcript/message-view.ts'
import { TurnErrorRow } from '../transcript/turn-error-row.tsx'
import { useDeliverVoice } from './use-deliver-voice.ts'
import { VoiceMessageBubble } from './voice-bubble.tsx'

/** Transcript entries for the conversation's voice messages that have not become turns yet. */
export function usePendingVoiceEntries(conversationId: string | null): TranscriptEntry[] {
  const pending = usePendingVoiceMessages(conversationId)
  const deliver = useDeliverVoice()
  useEffect(() => viewVoiceMessages(conversationId), [conversationId])
  return useMemo(() => pending.map(entry => pendingEntry(entry, () => deliver(entry.key))), [pending, deliver])
}

/**
 * The bubble has no failed state, so a failed entry is passed to it as ready, and the error row
 * below offers retry and delete.
 */
function pendingEntry(entry: VoiceOutboxEntry, retry: () => void): TranscriptEntry {
  const { key, state, peaks, durationSeconds, audioUrl } = entry
  const id = UNSENT_ID_PREFIX + key
  // A null audioUrl is left out altogether. There is no inputId or fileId either, so the player
  // then finds no source.
  const voice = { peaks, durationSeconds, transcript: '', ...(audioUrl && { audioUrl }) }
  return {
    id,
    message: toChatMessageView({ id, role: 'user', text: '', toolParts: [], workSteps: [] }),
    callbacks: {},
    body: (
      <div className="flex min-w-0 flex-col items-end gap-(--thread-block)">
        <VoiceMessageBubble voice={voice} state={state === 'failed' ? 'ready' : state} onRetry={retry} />
        {state === 'failed' && <TurnErrorRow onRetry={retry} onDelete={() => voiceOutbox.take(key)} />}
      </div>
    ),
  }
}
