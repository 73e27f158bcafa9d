import { render } from '@zenqo/ui/testing/render.ts'
import { flushSync } from 'react-dom'
import { expect, test, vi } from 'vitest'
import type { AgentChatState } from '../chat-session/chat-state.ts'
import { AgentChatContext, type AgentChatStore } from '../chat-session/use-agent-chat.ts'
import { usePendingAgentAction } from '../chat/use-pending-agent-action.ts'
import { LocalRouterProvider } from '../navigation/router-provider.tsx'
import { ContextPanelProvider, useContextPanelDispatch, useContextPanelState } from '../rail/context-panel.tsx'
import { dispatchOpenAgentPanel } from '../shell-signals/agent-panel.ts'
import { useAssistantRequests } from './use-assistant-requests.ts'

function Home() {
  useAssistantRequests(() => {})
  return null
}

function Panel() {
  const { agent } = useContextPanelState().state
  usePendingAgentAction(agent?.pendingAction, useContextPanelDispatch().clearAgentPendingAction, () => ({}))
  return agent && 'Qiro'
}

test.each([
  ['on Home, whose panel then stays closed', true, ''],
  ['from the panel, once the user has left Home', false, 'Qiro'],
])('a question asked on Home during an answer is sent %s', (_, staysHome, shown) => {
  let state = { status: 'streaming', conversationId: 'c', messages: [] } as unknown as AgentChatState
  const listeners = new Set<() => void>()
  const sendMessage = vi.fn()
  const chat = {
    getState: () => state,
    subscribe: (listener: () => void) => (listeners.add(listener), () => listeners.delete(listener)),
    dispatch: { sendMessage, canSendIn: () => state.status === 'idle' },
  } as unknown as AgentChatStore
  const page = (isHome: boolean) => (
    <AgentChatContext value={chat}>
      <LocalRouterProvider>
        <ContextPanelProvider>{isHome ? <Home /> : <Panel />}</ContextPanelProvider>
      </LocalRouterProvider>
    </AgentChatContext>
  )
  const show = render(page(true))
  flushSync(() => dispatchOpenAgentPanel({ pendingPrompt: 'Hi' }))
  show(page(staysHome))
  expect(sendMessage).not.toHaveBeenCalled()
  state = { ...state, status: 'idle' }
  flushSync(() => listeners.forEach(listener => listener()))
  expect(sendMessage).toHaveBeenCalledExactlyOnceWith('Hi', expect.anything())
  show(page(false))
  expect(document.body.innerText.trim()).toBe(shown)
})
