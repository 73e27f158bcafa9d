import { useEffect, useSyncExternalStore } from 'react'
import type { AgentChatDispatch, AgentChatState } from './chat-state.ts'
import { isBusy } from './use-agent-chat.ts'
import { sendHeardVoiceMessage, sendLeftVoiceMessage, voiceOutbox } from './voice-outbox.ts'

/** An answer that goes on in the background tells nobody when it ends. */
const LEFT_RETRY_MS = 2000

/** Sends each voice message once it has been heard and no answer runs in its conversation. */
export function useHeardVoiceMessages(chat: AgentChatState, dispatch: AgentChatDispatch): void {
  const { conversationId } = chat
  const heard = useSyncExternalStore(voiceOutbox.subscribe, voiceOutbox.list).filter(entry => entry.upload)
  const next = isBusy(chat) ? undefined : heard.find(entry => entry.conversationId === conversationId)
  useEffect(() => {
    if (next) sendHeardVoiceMessage(next, dispatch)
  }, [next, dispatch])

  const left = heard.find(entry => entry.conversationId !== conversationId)
  useEffect(() => {
    if (!left) return
    const send = () => void sendLeftVoiceMessage(left, dispatch)
    send()
    const timer = setInterval(send, LEFT_RETRY_MS)
    return () => clearInterval(timer)
  }, [left, dispatch])
}
