import { useEffect, useMemo, useState } from 'react'
import type { AgentChatState } from './chat-state.ts'
import { LOAD_FAILED_COPY } from './history/canonical-history.ts'
import { isLatestReplaySafe } from './replay-safety.ts'
import { editableMemberTurnId, nextSendCounter, threadOpenWork, type ThreadOpenWork } from './thread.ts'
import { isBusy, useAgentChatDispatch, useAgentChatSelector, useIsChatBusy } from './use-agent-chat.ts'

export const OPEN_WORK_REFRESH_MS = 20_000

export interface ThreadHost {
  busy: boolean
  /** Grows with each send. The transcript then scrolls the new question into view. */
  sendCount: number
  editableId: string | undefined
  openWork: ThreadOpenWork | undefined
  /** Absent when there is nothing to ask again, or asking again could repeat a change. */
  tryAgain: (() => void) | undefined
  /** Opens the conversation again. Absent unless it could not load. */
  reload: (() => void) | undefined
}

function canTryAgain(state: AgentChatState): boolean {
  const { messages, error } = state
  if (isBusy(state) || error === LOAD_FAILED_COPY) return false
  return messages.some(turn => turn.role === 'user') && isLatestReplaySafe(messages)
}

/** What a view of the conversation needs beside its turns. It does not render again for a streamed word. */
export function useThreadHost(): ThreadHost {
  const { resendLatestTurn, reconcileConversation, hydrateConversation } = useAgentChatDispatch()
  const status = useAgentChatSelector(state => state.status)
  const busy = useIsChatBusy()
  const mayTryAgain = useAgentChatSelector(canTryAgain)
  const failedId = useAgentChatSelector(state => (state.error === LOAD_FAILED_COPY ? state.conversationId : null))
  const settledTurns = useAgentChatSelector(state => (isBusy(state) ? null : state.messages))

  const [seen, setSeen] = useState({ status, count: 0 })
  const counter = nextSendCounter(seen, status)
  if (counter !== seen) setSeen(counter)

  const openWork = useMemo(() => threadOpenWork(settledTurns ?? [], busy), [settledTurns, busy])
  const isWorkOpen = openWork?.state === 'open'
  useEffect(() => {
    if (!isWorkOpen) return
    const timer = setInterval(() => void reconcileConversation(), OPEN_WORK_REFRESH_MS)
    return () => clearInterval(timer)
  }, [isWorkOpen, reconcileConversation])

  return {
    busy,
    sendCount: counter.count,
    editableId: editableMemberTurnId(settledTurns ?? [], busy),
    openWork,
    tryAgain: mayTryAgain ? resendLatestTurn : undefined,
    reload: failedId ? () => void hydrateConversation(failedId) : undefined,
  }
}
