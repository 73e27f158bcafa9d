import type { CanonicalChatMessage } from '@zenqo/contracts/chat/messages.ts'
import { CHAT_TURN_STOP_COPY, chatTurnStopReasonOf } from '@zenqo/contracts/chat/stop-reasons.ts'
import { droppedTurnOutcome, isTurnPersisted, type PersistenceEvidence } from '../history/evidence.ts'
import { catchUp, pollHistory } from './refresh.ts'
import type { ActiveTurn, SessionCore } from './session-core.ts'

export const RECONCILE_DELAYS_MS = [200, 400, 800, 1600, 3200]
export const DROPPED_STREAM_DELAYS_MS = [1000, 2000, 4000, 8000, ...Array<number>(12).fill(15_000)]

export interface EndedTurn {
  turn: ActiveTurn
  evidence: PersistenceEvidence
  /** The stream broke in transit, so the server may still finish the answer. */
  isDropped: boolean
}

/** A streamed answer is provisional: reads the history until it shows the turn, and then shows that. */
export async function reconcileAfterStream(session: SessionCore, ended: EndedTurn): Promise<void> {
  const { turn, isDropped } = ended
  const { conversationId } = turn
  session.settlingTurn = turn
  if (conversationId) await (isDropped ? followDroppedTurn : confirmTurn)(session, conversationId, ended)
  if (session.settlingTurn !== turn) return
  session.settlingTurn = null
  catchUp(session)
}

async function confirmTurn(session: SessionCore, conversationId: string, { turn, evidence }: EndedTurn) {
  for await (const messages of pollHistory(session, conversationId, turn.thread, RECONCILE_DELAYS_MS)) {
    if (isTurnPersisted(messages, evidence)) return session.showHistory(messages)
  }
}

async function followDroppedTurn(session: SessionCore, conversationId: string, { turn, evidence }: EndedTurn) {
  const questionCount = session.countQuestions()
  const replacedId = session.lastSend?.options.truncateAfterMessageId
  for await (const messages of pollHistory(session, conversationId, turn.thread, DROPPED_STREAM_DELAYS_MS)) {
    // Until the server has begun the turn, the history ends with the exchange that it replaces.
    if (messages.some(({ id }) => id === replacedId)) continue
    const outcome = droppedTurnOutcome(messages, evidence.userText, questionCount)
    if (outcome === 'pending') continue
    session.checkpoints.clearTurn(turn.turnId)
    if (outcome === 'answered') return session.showHistory(messages, { status: 'idle', error: null })
    return showStoppedTurn(
      session,
      turn,
      messages.findLast(({ role }) => role === 'user'),
    )
  }
}

/**
 * The failure stays on screen, now with the server's reason, which an error event doesn't carry. With the server's id,
 * "Try again" replaces the question instead of adding a second.
 */
function showStoppedTurn(session: SessionCore, { userTurnId }: ActiveTurn, saved: CanonicalChatMessage | undefined) {
  const id = saved?.id ?? userTurnId
  const stop = chatTurnStopReasonOf(saved?.turn?.reason) ?? 'failed'
  session.update({
    error: CHAT_TURN_STOP_COPY[stop],
    turns: session.turns.map(turn => (turn.id === userTurnId ? { ...turn, id, stop } : turn)),
  })
}
