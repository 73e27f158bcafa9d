import type { ReactNode } from 'react'

// Where the conversation with Qiro goes. Without it there is none.

/** The filling of a group by the assistant. */
export interface GroupFillTurn {
  groupId: string
  turnId: string
  status: 'pending' | 'held' | 'completed' | 'failed'
}

export interface AgentChatState {
  conversationId: string | null
  /** By group id. */
  groupFillTurns: Readonly<Record<string, GroupFillTurn>>
}

const NO_CHAT: AgentChatState = { conversationId: null, groupFillTurns: {} }

export const PersistedAgentChatProvider = ({ children }: { children: ReactNode }) => children

export const useAgentChatState = (): AgentChatState => NO_CHAT
