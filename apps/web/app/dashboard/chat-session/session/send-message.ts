import {
  ANSWER_STREAM_VERSION,
  type ChatTurnRequest,
  type TurnPageContext,
} from '@zenqo/contracts/chat/turn-request.ts'
import { ChatWorkingContext } from '@zenqo/contracts/chat/working-context.ts'
import type { LocalToolHostIdentity } from '@zenqo/contracts/local-tools/host-answers.ts'
import type { SendOptions, VoiceMessage } from '../chat-state.ts'
import { canonicalToTurns } from '../history/canonical-to-turns.ts'
import { awaitedQuestion } from '../history/evidence.ts'
import { findDevice } from '../local-tools/bridge.ts'
import { limitInputIds, takeQueuedInputs } from '../queued-inputs.ts'
import { isLatestReplaySafe } from '../replay-safety.ts'
import {
  browserClientInstanceId,
  conversationOf,
  desktopClientInstanceId,
  type PendingInitialTurn,
} from '../storage/pending-turns.ts'
import { CHAT_ENDPOINT } from '../stream/routes.ts'
import { isCanonicalMessageId, latestMemberTurn, type AgentChatTurn } from '../turns.ts'
import { clearStreamingFlag, markTurnStopped } from '../turns/turn-list.ts'
import { toWireMessage } from '../turns/wire-message.ts'
import { editDraft, returnLostQuestion, setDraft } from './conversations.ts'
import { dropCheckpoints, endTurnOnServer } from './end-turns.ts'
import { resumeTurn } from './recovery.ts'
import { pollHistory } from './refresh.ts'
import { runTurn } from './run-turn.ts'
import type { ActiveTurn, SessionCore } from './session-core.ts'
import { startTurn, type Question, type StartedTurn } from './start-turn.ts'

const SAVED_ID_DELAYS_MS = [0, 250, 500, 1000]

export function sendMessage(session: SessionCore, typed: string, given: SendOptions = {}): void {
  const { voice, groupCreation, inputIds = [] } = given
  const authored = voice?.transcript ?? typed
  if (!authored.trim() || session.isClosed) return
  const text = groupCreation ? authored : authored.trim()
  const latest = latestMemberTurn(session.turns)
  const isReturnedEdit = latest !== undefined && session.sentEdits.get(latest.id) === text
  const { truncateAfterMessageId: editedId = isReturnedEdit ? latest.id : undefined, ...page } = given
  const isAskedAgain = refusedQuestionTest(session, text)
  const keptIds = session.turns
    .concat(session.waitingQuestions, session.returnedQuestion ?? [])
    .filter(turn => turn.id === editedId || isAskedAgain(turn))
    .flatMap(turn => turn.inputIds ?? [])
  // What was already done, such as a booking, stays in sight with its Undo. The edited question is then a further one.
  const isReplaced = editedId !== undefined && isLatestReplaySafe(session.turns)
  void send(session, text, {
    ...page,
    ...(isReplaced && { truncateAfterMessageId: editedId }),
    inputIds: voice ? [voice.inputId] : limitInputIds([...keptIds, ...inputIds, ...takeQueuedInputs()]),
  })
}

/** Returns a test for the refused question that `text` repeats or corrects. That is replaced, and its files go along. */
const refusedQuestionTest = (session: SessionCore, text: string) => (turn: AgentChatTurn) =>
  session.refusedQuestions.has(turn.id) &&
  (turn.text === text || (turn.id === session.returnedQuestion?.id && session.state.draft.trim() === text))

export function resendLatestTurn(session: SessionCore): void {
  const question = latestMemberTurn(session.turns)
  if (!question || session.isClosed) return
  const { id, text, voice, inputIds = voice ? [voice.inputId] : [] } = question
  const options = session.lastSend?.text === text ? session.lastSend.options : { inputIds, ...(voice && { voice }) }
  void send(session, text, { ...options, truncateAfterMessageId: id })
  // A refused question has returned to the draft.
  if (session.state.draft.trim() === text) setDraft(session, '')
}

/**
 * Asks a voice message in its conversation, which the user may have left while it was transcribed. There it goes on in
 * the background.
 */
export function sendVoiceMessage(
  session: SessionCore,
  conversationId: string | null,
  { voice, ...page }: SendOptions & { voice: VoiceMessage },
): void {
  if (conversationId === session.state.conversationId) return sendMessage(session, '', { ...page, voice })
  const options = { ...page, voice, inputIds: [voice.inputId] }
  const question: Question = {
    turnId: crypto.randomUUID(),
    text: voice.transcript,
    startedAt: session.time.now(),
    conversationId,
    history: canonicalToTurns((conversationId && session.history.peek(conversationId)) || []),
    voice,
    inputIds: options.inputIds,
    isLeft: true,
  }
  const { turnId, text } = question
  void postTurn(session, startTurn(session, question, { turnId, text, options }), options)
}

async function send(session: SessionCore, text: string, given: SendOptions): Promise<void> {
  const isAskedAgain = refusedQuestionTest(session, text)
  const replacedId = given.truncateAfterMessageId ?? session.turns.find(isAskedAgain)?.id ?? ''
  // A refused edit still replaces the message that it was meant for.
  const truncateAfterMessageId = session.refusedQuestions.get(replacedId) ?? given.truncateAfterMessageId
  const options = { ...given, ...(truncateAfterMessageId && { truncateAfterMessageId }) }
  // What is asked again no longer waits.
  session.waitingQuestions = session.waitingQuestions.filter(turn => turn.id !== replacedId && !isAskedAgain(turn))
  setDraft(session, session.state.draft)
  const lostTurn = takeLostTurn(session, text, options)
  if (lostTurn) return resumeTurn(session, lostTurn)

  const editedIndex = session.turns.findIndex(turn => turn.id === options.truncateAfterMessageId)
  const history = editedIndex < 0 ? session.turns : session.turns.slice(0, editedIndex)
  const lostQuestion = takeLostQuestion(session, replacedId)
  const question: Question = {
    turnId: crypto.randomUUID(),
    text,
    startedAt: session.time.now(),
    conversationId: session.state.conversationId,
    // A refused question is in the draft by now.
    history: clearStreamingFlag(
      history.filter(({ id }) => !session.refusedQuestions.has(id) && id !== lostQuestion?.id),
    ),
    voice: options.voice,
    inputIds: options.inputIds,
    groupCreation: options.groupCreation,
  }
  const replaced = session.turns[editedIndex]
  const needsSavedId = replaced && !isCanonicalMessageId(replaced.id) && !session.refusedQuestions.has(replaced.id)
  const questionCount = session.countQuestions(session.turns.slice(0, editedIndex + 1))
  clearSupersededCheckpoints(session)
  session.lastSend = { turnId: question.turnId, text, options }
  const started = startTurn(session, question)
  if (needsSavedId) {
    const { signal } = started.turn.thread
    const checkpoint = await createCheckpoint(session, question, options)
    if (signal.aborted) return
    // The search takes seconds, and a reload meanwhile must not lose the question.
    session.checkpoints.persist(checkpoint)
    const savedId = await findSavedId(session, started.turn, replaced.text, questionCount)
    if (signal.aborted) return
    if (savedId) options.truncateAfterMessageId = savedId
  }
  if (options.truncateAfterMessageId) session.sentEdits.set(options.truncateAfterMessageId, text)
  await postTurn(session, started, options)
}

/**
 * "Try again" can be quicker than the history, which has the server's id of the question. Unless the request names that,
 * the server keeps the question twice.
 */
async function findSavedId(session: SessionCore, turn: ActiveTurn, text: string, questionCount: number) {
  const { conversationId, thread } = turn
  if (!conversationId) return undefined
  const { signal } = thread
  const whilePending = { signal, isCurrent: () => !signal.aborted }
  for await (const messages of pollHistory(session, conversationId, whilePending, SAVED_ID_DELAYS_MS)) {
    const saved = awaitedQuestion(messages, text, questionCount)
    if (saved) return saved.id
  }
  return undefined
}

async function postTurn(session: SessionCore, started: StartedTurn, options: SendOptions): Promise<void> {
  const checkpoint = await createCheckpoint(session, started.question, options)
  if (!started.turn.thread.signal.aborted) await runTurn(session, started, checkpoint)
}

async function createCheckpoint(
  session: SessionCore,
  question: Question,
  options: SendOptions,
): Promise<PendingInitialTurn> {
  const { scope, host, windowStorage } = session.options
  const device = await findDevice(host)
  return {
    version: 3,
    sessionUserId: scope.userId,
    endpoint: CHAT_ENDPOINT,
    clientInstanceId: device ? desktopClientInstanceId(device.deviceId) : browserClientInstanceId(windowStorage),
    body: buildRequest(question, options, device),
    userText: question.text,
    startedAt: question.startedAt,
    updatedAt: question.startedAt,
    recoveryAttempts: 0,
    recoveryState: 'pending',
    deliveryState: 'pending',
    recoveryId: null,
    assignedConversationId: question.conversationId,
    localToolHandle: null,
    providerBindingProof: null,
  }
}

/** The person, mail or selection that a question may mean by "this" or "them". */
const subjectOf = ({ pageEntityRef, workingContext }: TurnPageContext) =>
  JSON.stringify([pageEntityRef?.id, ChatWorkingContext.safeParse(workingContext).data])

/**
 * A question that is asked again because its answer was lost stays the same turn. The server runs each turn once, so it
 * neither acts twice nor saves the question twice.
 */
function takeLostTurn(session: SessionCore, text: string, options: SendOptions) {
  const { voice, groupCreation, inputIds = [] } = options
  const [lostTurn] = session.checkpoints.clearWhere(
    ({ userText, body }) =>
      body.turnId === session.lostTurn?.turnId &&
      userText === text &&
      // With the same record open as before, or with none, as on Home, the question means the same.
      [subjectOf({}), subjectOf(body)].includes(subjectOf(options)) &&
      body.groupCreation?.groupId === groupCreation?.groupId &&
      (voice !== undefined || inputIds.every(id => body.inputIds?.includes(id))),
  )
  return lostTurn
}

/**
 * Finds the question on screen that may never have arrived, unless it is being replaced, and returns it to the draft. The
 * next history would drop it.
 */
function takeLostQuestion(session: SessionCore, replacedId: string): AgentChatTurn | undefined {
  const { turns, lostTurn } = session
  const question = turns.find(({ id }) => id === lostTurn?.userTurnId && id !== replacedId)
  if (!question || !lostTurn || lostTurn.isAccepted || lostTurn.needsPage) return undefined
  // The composer empties its field right after a send.
  queueMicrotask(() => {
    void returnLostQuestion(session, question, lostTurn)
    // What the user types next begins a line of its own.
    editDraft(session, lostTurn.conversationId, draft => `${draft}\n`)
  })
  return question
}

/** An older turn of this conversation must not be resumed later: an old edit would cut away all that followed it. */
function clearSupersededCheckpoints(session: SessionCore): void {
  const { state, lastSend, attentionTurnId } = session
  dropCheckpoints(
    session,
    turn =>
      [lastSend?.turnId, attentionTurnId].includes(turn.body.turnId) ||
      (state.conversationId !== null && conversationOf(turn) === state.conversationId),
  )
}

function buildRequest(question: Question, options: SendOptions, device: LocalToolHostIdentity | null): ChatTurnRequest {
  const { truncateAfterMessageId: editedId, pageContext, pageEntityRef, groupCreation, inputIds = [] } = options
  const workingContext = ChatWorkingContext.safeParse(options.workingContext).data
  return {
    turnId: question.turnId,
    messages: [...question.history.map(toWireMessage), { role: 'user', content: question.text }],
    conversationId: question.conversationId,
    ...(device && { initiatingDeviceId: device.deviceId, localToolProtocolVersion: device.protocolVersion }),
    surface: 'desktop',
    ...(editedId && isCanonicalMessageId(editedId) && { truncateAfterMessageId: editedId }),
    ...(pageContext && { pageContext }),
    ...(pageEntityRef && { pageEntityRef }),
    ...(workingContext && { workingContext }),
    ...(groupCreation && { groupCreation }),
    ...(inputIds.length > 0 && { inputIds: [...inputIds] }),
    answerStreamVersion: ANSWER_STREAM_VERSION,
  }
}

export async function stopTurn(session: SessionCore): Promise<void> {
  // Aborting an open would leave the conversation loading for ever.
  if (session.isOpening) return
  const turn = session.activeTurn
  session.abortThread()
  if (!turn) return

  session.update({
    status: 'idle',
    turns: markTurnStopped(clearStreamingFlag(session.turns), turn.userTurnId, 'stopped'),
  })
  session.checkpoints.clearTurn(turn.turnId)
  const question = turn.turns.find(({ id }) => id === turn.userTurnId)
  // A question that still waited for the connection is in no history.
  const isWaiting = turn.isRepeated && !turn.isAccepted && !turn.needsPage
  if (question && isWaiting) void returnLostQuestion(session, question, turn)
  await endTurnOnServer(session, turn, 'stopped')
}
