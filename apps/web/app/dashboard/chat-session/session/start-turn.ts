import type { GroupCreation } from '@zenqo/contracts/chat/turn-request.ts'
import type { VoiceMessage } from '../chat-state.ts'
import { FILL_PAUSED } from '../group-fill/settle-group-fill.ts'
import type { GroupFillPatch } from '../group-fill/group-fill-storage.ts'
import type { AgentChatTurn } from '../turns.ts'
import type { ActiveTurn, SessionCore, Thread } from './session-core.ts'

/** A question to start a turn with: a new one, or one from a checkpoint. */
export interface Question {
  turnId: string
  text: string
  startedAt: number
  conversationId: string | null
  /** The turns that come before it. */
  history: readonly AgentChatTurn[]
  voice?: VoiceMessage | undefined
  inputIds?: readonly string[] | undefined
  groupCreation?: GroupCreation | undefined
  /** An earlier post of this turn may have reached the server. */
  isRepeated?: boolean
  /** Its conversation isn't open, so the turn begins in the background. */
  isLeft?: boolean
}

export interface StartedTurn {
  question: Question
  turn: ActiveTurn
  /** True at once for a turn that fills no group. */
  isFillSaved: Promise<boolean>
  patchFill(change: GroupFillPatch): void
}

/** Shows the question at once. Its turn takes the place of the one that runs in this conversation. */
export function startTurn(
  session: SessionCore,
  question: Question,
  lastSend: SessionCore['lastSend'] = session.lastSend,
): StartedTurn {
  const { turnId, conversationId, history, isLeft = false } = question
  if (!isLeft) session.abortThread()
  const thread = isLeft ? session.threadOf(new AbortController()) : session.beginThread()
  const userTurn = optimisticTurn(question, session.time.now())
  const turn: ActiveTurn = {
    thread,
    turnId,
    userTurnId: userTurn.id,
    conversationId,
    phase: 'answering',
    isAccepted: false,
    needsPage: question.groupCreation !== undefined,
    isRepeated: question.isRepeated ?? false,
    turns: [...history, userTurn],
    lastSend,
    checkpoint: null,
  }
  session.runningTurns.add(turn)
  thread.signal.addEventListener('abort', () => session.runningTurns.delete(turn))
  if (conversationId) session.history.invalidate(conversationId)
  if (!isLeft) {
    session.update({
      ...session.switchTo(conversationId),
      turns: turn.turns,
      status: 'submitted',
      error: null,
      isHydrating: false,
    })
  }
  return { question, turn, ...startGroupFill(session, question, thread) }
}

function optimisticTurn({ text, voice, inputIds = [] }: Question, now: number): AgentChatTurn {
  const id = `local-${now}-${String(Math.random()).slice(2, 8)}`
  const turn: AgentChatTurn = { id, role: 'user', text, toolParts: [], workSteps: [] }
  if (!voice) return { ...turn, ...(inputIds.length > 0 && { inputIds }) }
  const { onNoSpeech: _, ...recording } = voice
  return { ...turn, voice: { ...recording, transcript: text } }
}

function startGroupFill(session: SessionCore, question: Question, { signal }: Thread) {
  const { groupCreation, turnId, text: instruction, startedAt, conversationId } = question
  if (!groupCreation) return { isFillSaved: Promise.resolve(true), patchFill() {} }
  const { groupId } = groupCreation
  const { groupFills } = session
  signal.addEventListener('abort', () => {
    // A session that ends leaves the fill pending: the next one resumes the turn.
    if (!session.isClosed) groupFills.patch(groupId, turnId, FILL_PAUSED, 'pending')
  })
  return {
    isFillSaved: groupFills.start({
      groupId,
      turnId,
      instruction,
      startedAt,
      conversationId,
      status: 'pending',
      error: null,
    }),
    patchFill: (change: GroupFillPatch) => groupFills.patch(groupId, turnId, change),
  }
}
