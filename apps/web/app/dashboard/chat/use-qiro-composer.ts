import { useOnline } from '@zenqo/hooks/use-online.ts'
import { useMemberFiles } from '../chat-session/member-files.ts'
import { isTurnRunning } from '../chat-session/turns.ts'
import { dropFailedDictations, followDraftEdit } from '../chat-session/dictations.ts'
import { useAgentChatDispatch, useAgentChatSelector } from '../chat-session/use-agent-chat.ts'
import { dropUnheardVoiceMessages } from '../chat-session/voice-outbox.ts'
import { useChatPageContext } from './use-chat-page-context.ts'
import { useComposerVoice } from './voice/use-composer-voice.ts'

const OFFLINE_COPY = "You're offline."

/** Returns `send`, and the props that bind a `QiroComposer` to the chat. Its caller renders again for every key. */
export function useQiroComposer({ selectionPending = false } = {}) {
  const { sendMessage, setDraft, stop } = useAgentChatDispatch()
  const draft = useAgentChatSelector(state => state.draft)
  const isStreaming = useAgentChatSelector(state => isTurnRunning(state.status))
  const isHydrating = useAgentChatSelector(state => state.isHydrating)
  const getPageContext = useChatPageContext()
  const voice = useComposerVoice()
  const { conversationId } = voice
  const files = useMemberFiles(conversationId)
  const isOnline = useOnline()

  function send(text: string) {
    const inputIds = files.take()
    dropFailedDictations(conversationId)
    dropUnheardVoiceMessages(conversationId)
    sendMessage(text, { ...getPageContext(), ...(inputIds.length > 0 && { inputIds }) })
  }

  return {
    send,
    draft,
    onDraftChange(text: string) {
      followDraftEdit(conversationId, draft, text)
      setDraft(text)
    },
    files,
    voice,
    isStreaming,
    onStop: stop,
    disabled: isHydrating || selectionPending,
    holdSend: !isOnline,
    statusText: isOnline ? undefined : OFFLINE_COPY,
  }
}
