import { useCallback } from 'react'
import { useAgentChatDispatch } from '../../chat-session/use-agent-chat.ts'
import { deliverVoiceMessage } from '../../chat-session/voice-outbox.ts'
import { useChatPageContext } from '../use-chat-page-context.ts'

/** Returns a function that uploads an entry of the voice outbox and sends it as a turn. */
export function useDeliverVoice(): (key: string) => void {
  const { sendMessage, canSendIn } = useAgentChatDispatch()
  const getPageContext = useChatPageContext()
  return useCallback(
    key =>
      void deliverVoiceMessage(key, getPageContext(), (voice, page) => sendMessage('', { ...page, voice }), canSendIn),
    [sendMessage, canSendIn, getPageContext],
  )
}
