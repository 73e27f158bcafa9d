import { CHAT_TURN_STOP_COPY } from '@zenqo/contracts/chat/stop-reasons.ts'
import { FILL_NOT_SAVED_COPY, FILL_PAUSED, settleGroupFillTurn } from '../group-fill/settle-group-fill.ts'
import type { PendingInitialTurn } from '../storage/pending-turns.ts'
import { CHAT_ENDPOINT } from '../stream/routes.ts'
import { streamTurn, type TurnOutcome } from '../stream/stream-turn.ts'
import type { TurnFailure } from '../stream/turn-failure.ts'
import type { AgentChatTurn } from '../turns.ts'
import { clearStreamingFlag, markTurnStopped, mergeAssistant } from '../turns/turn-list.ts'
import { assignNewChatVoiceMessages } from '../voice-outbox.ts'
import { reconcileAfterStream } from './after-stream.ts'
import { assignConversationId, editDraft, hydrateConversation } from './conversations.ts'
import { endTurnOnServer } from './end-turns.ts'
import { catchUp, reconcileConversation } from './refresh.ts'
import type { SessionCore } from './session-core.ts'
import type { StartedTurn } from './start-turn.ts'

const REPOST_DELAYS_MS = [1000, 2000, 4000]

/** Streams a turn into the session, and keeps its checkpoint up to date on the way. */
export async function runTurn(
  session: SessionCore,
  started: StartedTurn,
  initialCheckpoint: PendingInitialTurn,
  initialResponse?: Response,
  repostDelaysMs: readonly number[] = REPOST_DELAYS_MS,
): Promise<void> {
  const { question, turn, thread, patchFill } = started
  let checkpoint = initialCheckpoint
  let answer: AgentChatTurn | undefined

  const saveCheckpoint = (change: Partial<PendingInitialTurn> = {}) =>
    session.checkpoints.persist((checkpoint = { ...checkpoint, ...change }))

  /** Drops the events of a turn that was stopped or superseded. */
  const whileCurrent =
    <Args extends unknown[]>(handle: (...args: Args) => void) =>
    (...args: Args) => {
      if (thread.isCurrent()) handle(...args)
    }

  saveCheckpoint()
  const [isFillSaved] = await Promise.all([started.isFillSaved, session.endingTurns])
  if (!thread.isCurrent()) return
  if (!isFillSaved) {
    session.activeTurn = null
    return session.update({ status: 'error', error: FILL_NOT_SAVED_COPY })
  }

  await streamTurn({
    host: session.options.host,
    signal: thread.signal,
    body: checkpoint.body,
    initialResponse,
    initialProviderBindingProof: checkpoint.providerBindingProof,
    onConversationId: whileCurrent(conversationId => {
      turn.conversationId = conversationId
      patchFill({ conversationId })
      saveCheckpoint({ assignedConversationId: conversationId })
      if (session.state.conversationId === null) assignConversationId(session, conversationId)
    }),
    onAssistantUpdate: whileCurrent(update => {
      answer = update
      session.update({ status: 'streaming', turns: mergeAssistant(session.turns, update) })
    }),
    onLocalToolRequest(localToolHandle) {
      if (!thread.isCurrent()) return false
      turn.phase = 'waiting_for_device'
      return saveCheckpoint({ localToolHandle, deliveryState: 'pending' })
    },
    onProviderBindingProof: whileCurrent(providerBindingProof => saveCheckpoint({ providerBindingProof })),
    onTerminalAccepted() {
      if (!thread.isCurrent()) return false
      // The answer is complete, so a full storage must not fail it.
      saveCheckpoint({ deliveryState: 'terminal_accepted' })
      return true
    },
    onDone: whileCurrent(outcome => finishTurn(session, started, answer, outcome)),
    onError: whileCurrent(failure => {
      const [delayMs, ...laterDelaysMs] = repostDelaysMs
      const isLost = failure.details.transport && turn.conversationId === null
      if (!isLost || delayMs === undefined) return failTurn(session, started, answer, failure)
      // The server may have begun a new chat whose id got lost, so no history can be read. It runs each turn id once.
      const repost = () => void runTurn(session, started, checkpoint, undefined, laterDelaysMs)
      session.time.after(delayMs, whileCurrent(repost))
    }),
    onNoSpeech: question.voice && whileCurrent(() => withdrawVoiceTurn(session, started)),
  })
}

const evidenceOf = ({ question }: StartedTurn, answer: AgentChatTurn | undefined) => ({
  userText: question.text,
  assistantText: answer?.text ?? '',
  toolCallCount: answer?.toolParts.length ?? 0,
})

function finishTurn(
  session: SessionCore,
  started: StartedTurn,
  answer: AgentChatTurn | undefined,
  outcome: TurnOutcome,
) {
  const { turn, thread, patchFill } = started
  session.activeTurn = null
  session.update({ status: 'idle', turns: clearStreamingFlag(session.turns) })
  if (outcome === 'completed') {
    patchFill(settleGroupFillTurn(answer?.toolParts ?? []))
    session.checkpoints.clearTurn(turn.turnId)
    void reconcileAfterStream(session, { turn, thread, evidence: evidenceOf(started, answer), isDropped: false })
  } else {
    patchFill(FILL_PAUSED)
    void reconcileConversation(session)
  }
}

function failTurn(session: SessionCore, started: StartedTurn, answer: AgentChatTurn | undefined, failure: TurnFailure) {
  const { question, turn, thread, patchFill } = started
  const { reason } = failure
  const { shown, refusedWith = 0, transport = false } = failure.details
  const error = shown ?? CHAT_TURN_STOP_COPY[reason]
  session.activeTurn = null
  session.lostTurnId = transport || refusedWith >= 500 ? turn.turnId : null
  patchFill({ status: 'failed', error })
  session.update({
    status: 'error',
    error,
    turns: markTurnStopped(clearStreamingFlag(session.turns), turn.userTurnId, reason),
  })
  // After any other failure the next session resumes the turn.
  if (refusedWith >= 400 && refusedWith < 500) {
    session.checkpoints.clearTurn(turn.turnId)
    session.refusedQuestions.add(turn.userTurnId)
    if (!question.groupCreation) {
      if (!session.state.draft.trim()) session.returnedQuestionId = turn.userTurnId
      returnToDraft(session, question.text, turn.conversationId)
    }
    // Deleted on another device. Opening it again says so, and the question waits in a new chat.
    if (refusedWith === 404 && turn.conversationId) {
      returnToDraft(session, question.text, null)
      void hydrateConversation(session, turn.conversationId)
    } else catchUp(session)
  } else if (turn.phase === 'waiting_for_device' && !transport) {
    session.checkpoints.clearTurn(turn.turnId)
    void endTurnOnServer(session, turn, reason)
  } else {
    void reconcileAfterStream(session, { turn, thread, evidence: evidenceOf(started, answer), isDropped: transport })
  }
  session.options.reportError(failure, {
    event: 'chat.stream.client_error',
    reason,
    conversationId: turn.conversationId,
    endpoint: CHAT_ENDPOINT,
  })
}

/** The user may have typed the next question meanwhile. That one stays. */
const returnToDraft = (session: SessionCore, text: string, conversationId: string | null) =>
  void editDraft(session, conversationId, draft => (draft.trim() ? draft : text))

/** The recording held no speech: its turn goes, and the recording returns to the voice outbox. */
function withdrawVoiceTurn(session: SessionCore, { question, turn }: StartedTurn) {
  session.activeTurn = null
  session.checkpoints.clearTurn(turn.turnId)
  session.update({ status: 'idle', turns: session.turns.filter(({ id }) => id !== turn.userTurnId) })
  question.voice?.onNoSpeech?.()
  if (question.conversationId === null && turn.conversationId) assignNewChatVoiceMessages(turn.conversationId)
}
