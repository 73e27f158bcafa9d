import { createContext, use, useMemo, useSyncExternalStore } from 'react'
import { useViewActive } from '../navigation/retained-views.tsx'
import type { AgentChatDispatch, AgentChatState } from './chat-state.ts'
import type { AgentChatSession } from './session/chat-session.ts'
import { isTurnRunning } from './turns.ts'

export type AgentChatStore = Pick<AgentChatSession, 'getState' | 'subscribe' | 'dispatch'>

export const AgentChatContext = createContext<AgentChatStore | null>(null)

const subscribeToNothing = () => () => {}
const wholeState = (state: AgentChatState) => state

function useStore(hookName: string): AgentChatStore {
  const store = use(AgentChatContext)
  if (!store) throw new Error(`${hookName} must be used within AgentChatProvider`)
  return store
}

/** An inactive view goes on reading the state that it saw last. */
function createReader(store: AgentChatStore) {
  let state = store.getState()
  return (isActive: boolean) => (isActive ? (state = store.getState()) : state)
}

/**
 * Renders again only when the selected value changes. Draft and turns share one state, so a composer selects the draft
 * and a transcript the messages. `select` must return a primitive or a piece of the state, never a new object.
 */
export function useAgentChatSelector<Value>(select: (state: AgentChatState) => Value, enabled = true): Value {
  const store = useStore('useAgentChatState')
  const isActive = useViewActive() && enabled
  const read = useMemo(() => createReader(store), [store])
  return useSyncExternalStore(isActive ? store.subscribe : subscribeToNothing, () => select(read(isActive)))
}

/** Renders again for every streamed word and every key in the composer. */
export const useAgentChatState = (enabled = true): AgentChatState => useAgentChatSelector(wholeState, enabled)

export const isBusy = ({ status, isHydrating }: AgentChatState) => isTurnRunning(status) || isHydrating

/** While it is, a question would cut off the running answer. */
export const useIsChatBusy = (): boolean => useAgentChatSelector(isBusy)

export const useAgentChatDispatch = (): AgentChatDispatch => useStore('useAgentChatDispatch').dispatch
