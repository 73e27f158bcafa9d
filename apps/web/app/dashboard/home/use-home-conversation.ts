import { useEffect, useEffectEvent, useState } from 'react'
import { useAgentChatDispatch, useAgentChatSelector } from '../chat-session/use-agent-chat.ts'
import { usePendingAgentAction } from '../chat/use-pending-agent-action.ts'
import {
  CONVERSATION_PARAM,
  HOME_CONVERSATION_VIEW,
  HOME_VIEW_PARAM,
  homeConversationHref,
} from '../navigation/conversation-address.ts'
import { useLocalRouter, useSearchParams } from '../navigation/router.ts'
import {
  OPEN_AGENT_PANEL_EVENT,
  type OpenAgentPanelRequest,
  type PendingAgentAction,
} from '../shell-signals/agent-panel.ts'

export const homePageContext = () => ({ pageContext: 'chat' }) as const

/** Keeps the address and the open conversation in step, takes requests for the assistant, and returns whether it shows. */
export function useHomeConversation(): boolean {
  const { push, replace } = useLocalRouter()
  const query = useSearchParams()
  const isShown = query.get(HOME_VIEW_PARAM) === HOME_CONVERSATION_VIEW
  const addressedId = query.get(CONVERSATION_PARAM)
  const { hydrateConversation } = useAgentChatDispatch()
  const conversationId = useAgentChatSelector(state => state.conversationId)

  const isOpen = useEffectEvent((id: string) => id === conversationId)
  useEffect(() => {
    if (addressedId && !isOpen(addressedId)) void hydrateConversation(addressedId)
  }, [addressedId, hydrateConversation])
  useEffect(() => {
    if (isShown && conversationId && !addressedId) replace(homeConversationHref(conversationId))
  }, [isShown, conversationId, addressedId, replace])

  const [action, setAction] = useState<PendingAgentAction | null>(null)
  const handleSent = () => {
    setAction(null)
    replace(homeConversationHref(conversationId))
  }
  usePendingAgentAction(action, handleSent, homePageContext)

  const handleRequest = useEffectEvent(({ pendingAction, pendingPrompt }: OpenAgentPanelRequest) => {
    if (!isShown) push(homeConversationHref(conversationId))
    setAction(pendingAction ?? (pendingPrompt ? { kind: 'prompt', text: pendingPrompt } : null))
  })
  useEffect(() => {
    const listener = (event: Event) => handleRequest((event as CustomEvent<OpenAgentPanelRequest>).detail)
    window.addEventListener(OPEN_AGENT_PANEL_EVENT, listener)
    return () => window.removeEventListener(OPEN_AGENT_PANEL_EVENT, listener)
  }, [])

  return isShown
}
