import { replaceEqualDeep } from '@tanstack/react-query'
import type { ChatTurnStopReason } from '@zenqo/contracts/chat/stop-reasons.ts'
import { actionErrorForToolPart } from '../tool-errors.ts'
import type { AgentChatTurn } from '../turns.ts'

type Turns = readonly AgentChatTurn[]

/** Puts a newer snapshot of the answer in the place of the older one. */
export function mergeAssistant(turns: Turns, assistant: AgentChatTurn): Turns {
  let start = turns.findLastIndex(turn => turn.role !== 'assistant' || !turn.streaming) + 1
  const last = turns.at(-1)
  // An older snapshot is replaced even if it isn't marked as streaming.
  if (start === turns.length && last?.role === 'assistant' && last.id === assistant.id) start -= 1
  // Each snapshot is a deep copy. Unchanged parts keep their identity, so that cards neither render again nor reset.
  return [...turns.slice(0, start), replaceEqualDeep(turns[start], assistant)]
}

export function clearStreamingFlag(turns: Turns): Turns {
  return turns.map(turn => (turn.streaming ? { ...turn, streaming: false } : turn))
}

export function markTurnStopped(turns: Turns, turnId: string, reason: ChatTurnStopReason): Turns {
  return turns.map(turn => (turn.role === 'user' && turn.id === turnId ? { ...turn, stop: reason } : turn))
}

/** The filter runs for every streamed word; with this cache only the growing turn is examined. */
const shownTurns = new WeakMap<AgentChatTurn, AgentChatTurn>()

/** Hides each failed tool call that a later call of the same tool made good. */
export function withoutRecoveredToolErrors(turns: Turns): Turns {
  const shown = turns.map(turn => {
    if (!shownTurns.has(turn)) shownTurns.set(turn, hideRecoveredErrors(turn))
    return shownTurns.get(turn) ?? turn
  })
  return shown.every((turn, index) => turn === turns[index]) ? turns : shown
}

function hideRecoveredErrors(turn: AgentChatTurn): AgentChatTurn {
  const succeedsLater = (toolName: string, index: number) =>
    turn.toolParts
      .slice(index + 1)
      .some(later => later.toolName === toolName && later.output != null && !actionErrorForToolPart(later))
  const toolParts = turn.toolParts.filter(
    (part, index) => !actionErrorForToolPart(part) || !succeedsLater(part.toolName, index),
  )
  return toolParts.length === turn.toolParts.length ? turn : { ...turn, toolParts }
}
