import { useState } from 'react'
import type { AgentChatState } from '../../chat-session/chat-state.ts'
import type { AgentChatTurn } from '../../chat-session/turns.ts'
import { useAgentChatSelector } from '../../chat-session/use-agent-chat.ts'

/** The conversation's turns, except that a streamed word, which changes nothing in the rail, returns the same list. */
export function useRailTurns(enabled = true): readonly AgentChatTurn[] {
  const [select] = useState(createRailTurnsSelector)
  return useAgentChatSelector(select, enabled)
}

export function createRailTurnsSelector() {
  let shown: readonly AgentChatTurn[] = []
  return ({ messages }: Pick<AgentChatState, 'messages'>) => {
    const isSame = messages.length === shown.length && shown.every((turn, at) => looksSame(turn, messages[at]!))
    return isSame ? shown : (shown = messages)
  }
}

function looksSame(before: AgentChatTurn, now: AgentChatTurn): boolean {
  if (before === now) return true
  if (before.id !== now.id || !before.streaming || !now.streaming || now.semanticReferences) return false
  return (
    before.toolParts.length === now.toolParts.length &&
    before.toolParts.every((part, at) => part === now.toolParts[at]) &&
    JSON.stringify(before.workSteps) === JSON.stringify(now.workSteps)
  )
}
