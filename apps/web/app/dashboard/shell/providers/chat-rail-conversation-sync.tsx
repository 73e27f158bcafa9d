import { useEffect } from 'react'
import { useAgentChatSelector } from '../../chat-session/use-agent-chat.ts'
import { useContextPanelDispatch } from '../../rail/context-panel.tsx'

/** Tells the rail which conversation is open. */
export function ChatRailConversationSync() {
  const conversationId = useAgentChatSelector(state => state.conversationId)
  const { setActiveChatConversation } = useContextPanelDispatch()
  useEffect(() => setActiveChatConversation(conversationId), [conversationId, setActiveChatConversation])
  return null
}
