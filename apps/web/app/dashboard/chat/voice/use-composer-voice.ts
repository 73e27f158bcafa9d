/*
 * Stores each finished recording in the voice outbox under a fresh key, then works with that key
 * alone. A voice message goes on to the upload, while a dictation is transcribed and its words are
 * inserted into a draft. Retrying a dictation runs the same step again with the key of the stored
 * entry.
 */
import { deliverDictation, dropFailedDictations, useDictations } from '../../chat-session/dictations.ts'
import { useAgentChatDispatch, useAgentChatSelector } from '../../chat-session/use-agent-chat.ts'
import { recordingOrigin, voiceOutbox, type VoiceOutboxEntry } from '../../chat-session/voice-outbox.ts'
import type { VoiceRecording } from '../../chat-session/voice-uploads.ts'
import { insertAtCursor } from '../composer/draft-text.ts'
import type { ComposerVoice, OnInsert } from '../composer/use-composer-recording.ts'
import { useDeliverVoice } from './use-deliver-voice.ts'

const MICROPHONE_SETTINGS_URL = 'x-apple.systempreferences:com.apple.preference.security?Privacy_Microphone'

/** Binds a composer's recordings to the open conversation. */
export function useComposerVoice(): ComposerVoice {
  const { editDraft } = useAgentChatDispatch()
  const conversationId = useAgentChatSelector(state => state.conversationId)
  const origin = recordingOrigin(conversationId)
  const deliverVoice = useDeliverVoice()
  const failedDictations = useDictations(conversationId, 'failed')
  const isTranscribing = useDictations(conversationId, 'transcribing').length > 0

  function keep(recording: VoiceRecording, fields: Pick<VoiceOutboxEntry, 'audioUrl' | 'cursor'>) {
    const key = crypto.randomUUID()
    const { peaks, durationMs } = recording
    const durationSeconds = durationMs / 1000
    // An entry starts as failed, so a recording that isn't delivered at once, such as one that was
    // cut, stays in the outbox and can be retried.
    voiceOutbox.put({ key, ...origin, recording, peaks, durationSeconds, state: 'failed', ...fields })
    return key
  }

  const transcribe = (key: string, onInsert: OnInsert) =>
    void deliverDictation(key, (id, heard, cursor) => {
      // The draft callback sets this and the lines below read it, so the callback has to run
      // before editDraft returns. A draft that goes from 2 to 5 characters gives a growth of 3.
      let growth = 0
      const isOpen = editDraft(id, draft => {
        const text = insertAtCursor(draft, heard, cursor)
        growth = text.length - draft.length
        return text
      })
      if (isOpen) onInsert(cursor, growth)
      return growth
    })

  return {
    conversationId,
    origin,
    isTranscribing,
    onVoiceMessage(recording, isCut) {
      const key = keep(recording, { audioUrl: URL.createObjectURL(recording.blob) })
      if (!isCut) deliverVoice(key)
    },
    onDictate(recording, cursor, onInsert) {
      // Without onInsert nothing is transcribed now, and the entry waits for a retry.
      const key = keep(recording, { audioUrl: null, cursor })
      if (onInsert) transcribe(key, onInsert)
    },
    onRetryDictation:
      failedDictations.length > 0 ? onInsert => failedDictations.forEach(key => transcribe(key, onInsert)) : undefined,
    onDeleteDictation: () => dropFailedDictations(conversationId),
    onOpenSettings: () => void window.open(MICROPHONE_SETTINGS_URL, '_blank', 'noopener'),
  }
}
