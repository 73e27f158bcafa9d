/*
 * Turns the saved turns of a conversation into one flat list of messages. Each turn gives its
 * question, then its answer if that has content. Tool calls pass through the card refresh on the
 * way out, so a receipt, approval or draft shows its present state and not the one saved with the
 * answer.
 */
import type { CanonicalChatMessage, CanonicalHistory } from '@zenqo/contracts/chat/messages.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { AreaContext } from '../area.ts'
import { readConversation } from './conversation-rows.ts'
import { withPresentCards } from './present-cards.ts'
import { hasContent, readTurns, type SavedTurn } from './turns/turn-rows.ts'

export async function readHistory(server: AreaContext, account: AccountScope, id: string): Promise<CanonicalHistory> {
  const conversation = await readConversation(server.database, account, id)
  const messages: CanonicalChatMessage[] = []
  for (const turn of await server.database.read(reader => readTurns(reader, account, { conversationId: id }))) {
    messages.push(questionOf(turn))
    if (!turn.answer || !hasContent(turn.answer)) continue
    // The askIds stay out of the message, and openWork travels on the question instead, so it
    // shows even for an answer without content.
    const { askIds: _askIds, openWork: _openWork, toolCalls, ...answer } = turn.answer
    messages.push({ ...answer, role: 'assistant', toolCalls: await withPresentCards(server, toolCalls) })
  }
  return { conversation: { ...conversation, updatedAt: conversation.updatedAt.toISOString() }, messages }
}

const questionOf = ({ turnId, question, inputs, status, reason, answer }: SavedTurn): CanonicalChatMessage => ({
  id: turnId,
  role: 'user',
  content: question,
  ...(inputs.length > 0 && { inputs }),
  ...(status !== 'completed' && { turn: { state: status, ...(reason && { reason }) } }),
  ...(answer?.openWork && { openWork: answer.openWork }),
})
