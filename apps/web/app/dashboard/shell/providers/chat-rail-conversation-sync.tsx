import { useEffect } from 'react'
import { useAgentChatState } from '../../chat-session/agent-chat-provider.tsx'
import { useContextPanelDispatch } from '../../rail/context-panel.tsx'

/** Tells the rail which conversation is open. */
export function ChatRailConversationSync() {
  const { conversationId } = useAgentChatState()
  const { setActiveChatConversation } = useContextPanelDispatch()
  useEffect(() => setActiveChatConversation(conversationId), [conversationId, setActiveChatConversation])
  return null
}
