import type { ChatTurnRequest } from '@zenqo/contracts/chat/turn-request.ts'
import { isContinueLocalToolChat } from '@zenqo/contracts/local-tools/page-checks.ts'
import type { LocalToolRequestHandle } from '@zenqo/contracts/local-tools/records.ts'
import { desktopLocalToolBridgeReady, findDevice, type LocalToolHost } from '../local-tools/bridge.ts'
import { postLocalToolContinuation } from '../local-tools/continuation.ts'
import { executeLocalToolThroughHost } from '../local-tools/host-calls.ts'
import {
  browserClientInstanceId,
  conversationOf,
  desktopClientInstanceId,
  MAX_AUTOMATIC_TURN_RECOVERIES,
  type PendingInitialTurn,
} from '../storage/pending-turns.ts'
import { isTurnRunning, latestMemberTurn, type AgentChatTurn } from '../turns.ts'
import { textOfWireMessage } from '../turns/wire-message.ts'
import { runTurn } from './run-turn.ts'
import type { SessionCore } from './session-core.ts'
import { startTurn } from './start-turn.ts'

const NEEDS_ATTENTION_COPY = 'This interrupted turn needs your attention before it can be retried again.'

/**
 * Resumes the turn that a reload, a restart or an outage interrupted. Its id is unchanged, so the server runs it once.
 * An open conversation stays open: another one's turn waits. `isMount`: the session has just begun. If no conversation
 * is open then, the turn opens its own.
 */
export async function recoverInitialTurn(session: SessionCore, isMount: boolean): Promise<void> {
  const { checkpoints, options } = session
  const device = await findDevice(options.host)
  if (session.isClosed || isTurnRunning(session.state.status)) return
  const stored =
    (device && checkpoints.readNewest(desktopClientInstanceId(device.deviceId))) ??
    checkpoints.readNewest(browserClientInstanceId(options.windowStorage))
  if (!stored || stored.deliveryState === 'terminal_accepted') return
  // One that goes on in the background would run twice.
  if ([...session.runningTurns].some(({ turnId }) => turnId === stored.body.turnId)) return
  const openId = session.state.conversationId
  // Later, an open new chat resumes only what it has sent itself. The stored turn may be from another chat, which the
  // user has left.
  const wasSentHere = session.lastSend?.turnId === stored.body.turnId
  const belongsOnScreen = openId === null ? isMount || wasSentHere : conversationOf(stored) === openId
  if (!belongsOnScreen) return

  if (stored.recoveryState === 'needs_attention' || stored.recoveryAttempts >= MAX_AUTOMATIC_TURN_RECOVERIES) {
    checkpoints.persist({ ...stored, recoveryState: 'needs_attention' })
    session.attentionTurnId = stored.body.turnId
    return session.update({ status: 'error', error: NEEDS_ATTENTION_COPY })
  }
  const checkpoint = { ...stored, recoveryAttempts: stored.recoveryAttempts + 1 }
  checkpoints.persist(checkpoint)
  if (checkpoint.body.surface === 'desktop') await resumeTurn(session, checkpoint)
}

const historyOf = ({ messages }: ChatTurnRequest) =>
  messages
    .slice(0, -1)
    .map((message, index): AgentChatTurn => ({
      id: `recovered-${index}`,
      role: message.role,
      text: textOfWireMessage(message),
      toolParts: [],
      workSteps: [],
    }))
    .filter(({ role }) => role === 'user' || role === 'assistant')

export async function resumeTurn(session: SessionCore, checkpoint: PendingInitialTurn): Promise<void> {
  const { body, userText: text, startedAt, localToolHandle } = checkpoint
  const { turnId, groupCreation, inputIds } = body
  const { lastSend } = session
  const questionId = latestMemberTurn(session.turns)?.id
  const questionIndex = session.turns.findIndex(({ id }) => id === questionId || id === body.truncateAfterMessageId)
  // An outage leaves the conversation on screen, with more in it than the request says.
  const isShown = lastSend?.turnId === turnId
  const voice = isShown ? lastSend.options.voice : undefined
  const history = isShown ? session.turns.slice(0, questionIndex) : historyOf(body)
  session.lastSend = { turnId, text, options: { ...body, ...(voice && { voice }) } }
  const started = startTurn(session, {
    turnId,
    text,
    startedAt,
    conversationId: conversationOf(checkpoint),
    history,
    voice,
    groupCreation,
    inputIds,
    isRepeated: true,
  })

  const { signal } = started.turn.thread
  // If the replay fails in any way, the stored request is posted again.
  const replay =
    localToolHandle && (await replayRecoveredLocalRead(localToolHandle, signal, session.options.host).catch(() => null))
  if (signal.aborted) return
  const providerBindingProof = replay?.providerBindingProof ?? checkpoint.providerBindingProof
  await runTurn(session, started, { ...checkpoint, providerBindingProof }, replay?.response)
}

/** If the host finished the pending read, returns the answer's next segment. */
async function replayRecoveredLocalRead(handle: LocalToolRequestHandle, signal: AbortSignal, host: LocalToolHost) {
  if (!desktopLocalToolBridgeReady(host.bridge)) return null
  const recovered = await host.bridge.recoverPendingLocalTools(handle.missionId)
  const pointer = recovered.continuations
    .filter(isContinueLocalToolChat)
    .find(each => each.missionId === handle.missionId && each.expectedMissionVersion > handle.expectedMissionVersion)
  if (!recovered.ok || !pointer) return null

  const read = await executeLocalToolThroughHost(handle, signal, host)
  if (!read.ok || read.pointer.expectedMissionVersion !== pointer.expectedMissionVersion) return null
  const response = await postLocalToolContinuation(pointer, signal, host)
  return response.ok && response.body ? { response, providerBindingProof: read.providerBindingProof } : null
}
