import { useOnline } from '@zenqo/hooks/use-online.ts'
import { isTurnRunning } from '../chat-session/turns.ts'
import { useAgentChatDispatch, useAgentChatSelector } from '../chat-session/use-agent-chat.ts'
import { voiceOutbox } from '../chat-session/voice-outbox.ts'
import { dictationOutcome } from '../chat-session/voice-uploads.ts'
import { useMemberFiles } from './attachments/member-files.ts'
import type { ComposerVoice } from './composer/use-composer-recording.ts'
import { useChatPageContext } from './use-chat-page-context.ts'
import { useDeliverVoice } from './voice/use-deliver-voice.ts'

const OFFLINE_COPY = "You're offline."
const MICROPHONE_SETTINGS_URL = 'x-apple.systempreferences:com.apple.preference.security?Privacy_Microphone'

/** Returns `send`, and the props that bind a `QiroComposer` to the chat. Its caller renders again for every key. */
export function useQiroComposer({ selectionPending = false } = {}) {
  const { sendMessage, setDraft, stop } = useAgentChatDispatch()
  const draft = useAgentChatSelector(state => state.draft)
  const conversationId = useAgentChatSelector(state => state.conversationId)
  const isStreaming = useAgentChatSelector(state => isTurnRunning(state.status))
  const isHydrating = useAgentChatSelector(state => state.isHydrating)
  const getPageContext = useChatPageContext()
  const deliverVoice = useDeliverVoice()
  const files = useMemberFiles()
  const isOnline = useOnline()

  const voice: ComposerVoice = {
    onVoiceMessage(recording) {
      const key = crypto.randomUUID()
      voiceOutbox.put({
        key,
        conversationId,
        recording,
        audioUrl: URL.createObjectURL(recording.blob),
        peaks: recording.peaks,
        durationSeconds: recording.durationMs / 1000,
        state: 'transcribing',
      })
      deliverVoice(key)
    },
    onDictate: dictationOutcome,
    onOpenSettings: () => void window.open(MICROPHONE_SETTINGS_URL, '_blank', 'noopener'),
  }

  function send(text: string) {
    const inputIds = files.take()
    sendMessage(text, { ...getPageContext(), ...(inputIds.length > 0 && { inputIds }) })
  }

  return {
    send,
    draft,
    onDraftChange: setDraft,
    files,
    voice,
    isStreaming,
    onStop: stop,
    disabled: isHydrating || selectionPending,
    holdSend: !isOnline,
    statusText: isOnline ? undefined : OFFLINE_COPY,
  }
}
