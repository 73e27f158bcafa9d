import { useEffect, useEffectEvent } from 'react'
import { useChatPageContext } from '../chat/use-chat-page-context.ts'
import { usePendingAgentAction } from '../chat/use-pending-agent-action.ts'
import { useContextPanelDispatch, useContextPanelState } from '../rail/context-panel.tsx'
import { OPEN_AGENT_PANEL_EVENT, type OpenAgentPanelRequest } from '../shell-signals/agent-panel.ts'

const SOURCE = 'home'

/**
 * While Home shows, it takes the requests that open the assistant's panel elsewhere. Returns a function that sends a
 * question the same way: as soon as the chat is ready. Until then the panel holds it, which sends it if the user leaves
 * Home.
 */
export function useAssistantRequests(onRequest: () => void): (text: string) => void {
  const { agent } = useContextPanelState().state
  const { showAgent, hideAgent, clearAgentPendingAction } = useContextPanelDispatch()
  const handleSent = agent?.source === SOURCE ? hideAgent : clearAgentPendingAction
  usePendingAgentAction(agent?.pendingAction, handleSent, useChatPageContext())

  const handleRequest = useEffectEvent(({ pendingAction, pendingPrompt }: OpenAgentPanelRequest) => {
    const pending = pendingAction ?? pendingPrompt
    if (pending) showAgent(SOURCE, pending)
    onRequest()
  })
  useEffect(() => {
    const listener = (event: Event) => handleRequest((event as CustomEvent<OpenAgentPanelRequest>).detail)
    window.addEventListener(OPEN_AGENT_PANEL_EVENT, listener)
    return () => window.removeEventListener(OPEN_AGENT_PANEL_EVENT, listener)
  }, [])
  return text => showAgent(SOURCE, text)
}
