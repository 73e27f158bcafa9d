import { useEffect } from 'react'
import { useAgentChatState } from '../slots/assistant.tsx'
import { useContextPanelDispatch } from '../slots/context-panel.tsx'

/** Tells the rail which conversation is open. */
export function ChatRailConversationSync() {
  const { conversationId } = useAgentChatState()
  const { setActiveChatConversation } = useContextPanelDispatch()
  useEffect(() => setActiveChatConversation(conversationId), [conversationId, setActiveChatConversation])
  return null
}
