import type { CanonicalChatMessage } from '@zenqo/contracts/chat/messages.ts'

/** What the page saw of a turn, to recognize it in the saved history. */
export interface PersistenceEvidence {
  userText: string
  assistantText: string
  toolCallCount: number
}

function lastExchange(messages: readonly CanonicalChatMessage[]) {
  const index = messages.findLastIndex(message => message.role === 'user')
  return { question: messages[index], answers: messages.slice(index + 1).filter(({ role }) => role === 'assistant') }
}

export function isTurnPersisted(messages: readonly CanonicalChatMessage[], evidence: PersistenceEvidence): boolean {
  const { question, answers } = lastExchange(messages)
  return (
    question?.content === evidence.userText &&
    answers.some(
      ({ content, toolCalls }) =>
        content === evidence.assistantText && (toolCalls?.length ?? 0) >= evidence.toolCallCount,
    )
  )
}

/** How a turn whose stream broke has ended on the server. The count tells it from an earlier, identical question. */
export function droppedTurnOutcome(
  messages: readonly CanonicalChatMessage[],
  userText: string,
  userTurnCount: number,
): 'pending' | 'stopped' | 'answered' {
  const { question, answers } = lastExchange(messages)
  const savedCount = messages.filter(message => message.role === 'user').length
  if (savedCount !== userTurnCount || question?.content !== userText) return 'pending'
  if (question.turn) return question.turn.state === 'stopped' ? 'stopped' : 'pending'
  return answers.some(answer => answer.content.trim()) ? 'answered' : 'pending'
}
