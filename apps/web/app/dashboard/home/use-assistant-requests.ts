import { useEffect, useEffectEvent, useState } from 'react'
import { useChatPageContext } from '../chat/use-chat-page-context.ts'
import { usePendingAgentAction } from '../chat/use-pending-agent-action.ts'
import { useContextPanelDispatch, useContextPanelState } from '../rail/context-panel.tsx'
import {
  OPEN_AGENT_PANEL_EVENT,
  type OpenAgentPanelRequest,
  type PendingAgentAction,
} from '../shell-signals/agent-panel.ts'

/**
 * While Home shows, it takes the requests that open the assistant's panel elsewhere. Returns a function that sends a
 * question the same way: as soon as the chat is ready.
 */
export function useAssistantRequests(onRequest: () => void): (text: string) => void {
  const [action, setAction] = useState<PendingAgentAction | null>(null)
  // Home hides the panel, where a request may still wait for the running answer.
  const panelAction = useContextPanelState().state.agent?.pendingAction
  const { clearAgentPendingAction } = useContextPanelDispatch()
  const handleSent = () => (action ? setAction(null) : clearAgentPendingAction())
  usePendingAgentAction(action ?? panelAction, handleSent, useChatPageContext())
  const ask = (text: string) => setAction({ kind: 'prompt', text })

  const handleRequest = useEffectEvent(({ pendingAction, pendingPrompt }: OpenAgentPanelRequest) => {
    if (pendingAction) setAction(pendingAction)
    else if (pendingPrompt) ask(pendingPrompt)
    onRequest()
  })
  useEffect(() => {
    const listener = (event: Event) => handleRequest((event as CustomEvent<OpenAgentPanelRequest>).detail)
    window.addEventListener(OPEN_AGENT_PANEL_EVENT, listener)
    return () => window.removeEventListener(OPEN_AGENT_PANEL_EVENT, listener)
  }, [])
  return ask
}
