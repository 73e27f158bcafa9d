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

/** The latest question, once it is the awaited one. The count tells it from an earlier, identical one. */
export function awaitedQuestion(messages: readonly CanonicalChatMessage[], userText: string, userTurnCount: number) {
  const questions = messages.filter(({ role }) => role === 'user')
  const latest = questions.at(-1)
  return questions.length === userTurnCount && latest?.content === userText ? latest : undefined
}

/** How a turn whose stream broke has ended on the server. */
export function droppedTurnOutcome(
  messages: readonly CanonicalChatMessage[],
  userText: string,
  userTurnCount: number,
): 'pending' | 'stopped' | 'answered' {
  const question = awaitedQuestion(messages, userText, userTurnCount)
  if (!question) return 'pending'
  if (question.turn) return question.turn.state === 'stopped' ? 'stopped' : 'pending'
  return lastExchange(messages).answers.some(answer => answer.content.trim()) ? 'answered' : 'pending'
}
