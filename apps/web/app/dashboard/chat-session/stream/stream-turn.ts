import type { WorkStep } from '@zenqo/contracts/chat/messages.ts'
import type { ChatTurnRequest } from '@zenqo/contracts/chat/turn-request.ts'
import type { LocalToolCapability, LocalToolRequestHandle } from '@zenqo/contracts/local-tools/records.ts'
import { postLocalToolContinuation } from '../local-tools/continuation.ts'
import { localToolRequestFromMessage } from '../local-tools/host-calls.ts'
import type { AgentChatTurn } from '../turns.ts'
import { uiMessageToTurn, workStepPartsKeptAcrossPause, type StreamedMessage } from '../turns/streamed-message.ts'
import { createMission, type Mission, type MissionOptions } from './mission.ts'
import { postTurn } from './post-turn.ts'
import { discardBody, readJsonObject, responseFailure, TurnFailure } from './turn-failure.ts'

const LOCAL_TOOL_ACTIVITY_LABELS: Record<LocalToolCapability, string> = {
  'linkedin.resolve_location': 'Resolving LinkedIn location',
  'linkedin.search_people': 'Searching LinkedIn',
  'linkedin.find_relationship_candidates': 'Checking relationship paths',
  'linkedin.get_profile': 'Reviewing a LinkedIn profile',
  'linkedin.collect_candidate_evidence': 'Reviewing candidate evidence',
}
const NO_SPEECH = 'audio_no_speech'

export type TurnOutcome = 'completed' | 'aborted' | 'claimed_elsewhere'

export interface StreamTurnOptions extends MissionOptions {
  body: ChatTurnRequest
  /** A continuation that recovery has already obtained. Nothing is posted then. */
  initialResponse?: Response | undefined
  onConversationId(id: string): void
  /** The server has begun to answer. */
  onAccepted(): void
  onAssistantUpdate(turn: AgentChatTurn): void
  /** The turn pauses for a local read. Returning false ends it before the host hears of the read. */
  onLocalToolRequest(handle: LocalToolRequestHandle): boolean
  /** The whole answer has arrived and is verified. Returning false ends the turn with an error. */
  onTerminalAccepted(): boolean
  onDone(outcome: TurnOutcome): void
  /** Only voice turns pass it. */
  onNoSpeech?: (() => void) | undefined
  onError(failure: TurnFailure): void
}

/** Carries one turn from its post to its end, and calls exactly one of `onDone`, `onError` and `onNoSpeech`. */
export async function streamTurn(options: StreamTurnOptions): Promise<void> {
  const ending = await runTurn(options).catch((error: unknown) => {
    if (error instanceof TurnFailure) return error
    if (options.signal.aborted) return 'aborted'
    return new TurnFailure('failed', (error instanceof Error && error.message) || 'Stream error.', { transport: true })
  })
  if (ending instanceof TurnFailure) options.onError(ending)
  else if (ending === 'no_speech') options.onNoSpeech?.()
  else options.onDone(ending)
}

async function runTurn(options: StreamTurnOptions): Promise<TurnOutcome | 'no_speech'> {
  const { body, signal, host } = options
  const mission = createMission(options)
  const [response, { readSnapshots }] = await Promise.all([
    options.initialResponse ?? postTurn(body, signal, host.time),
    import('./read-snapshots.ts'),
  ])
  await mission.verifyBinding().catch((error: unknown) => {
    discardBody(response)
    throw error
  })

  const conversationId = response.headers.get('X-Conversation-Id')
  if (conversationId) options.onConversationId(conversationId)
  if (response.ok && response.body) {
    options.onAccepted()
    return readAnswer(response.body, readSnapshots, mission, options)
  }

  const refusal = await readJsonObject(response)
  if (options.onNoSpeech && (refusal.reason === NO_SPEECH || refusal.code === NO_SPEECH)) return 'no_speech'
  const { userMessage } = refusal
  const shown = typeof userMessage === 'string' && userMessage.trim() ? userMessage : undefined
  throw responseFailure(response.status, refusal, { shown, refusedWith: response.status })
}

/** An answer comes in segments: each but the last ends with a request for a local read. */
async function readAnswer(
  firstSegment: ReadableStream<Uint8Array>,
  readSnapshots: typeof import('./read-snapshots.ts').readSnapshots,
  mission: Mission,
  options: StreamTurnOptions,
): Promise<TurnOutcome> {
  const { body, signal, host, onAssistantUpdate } = options
  let message: StreamedMessage = { id: `assistant-${host.time.now()}`, role: 'assistant', parts: [] }
  let messageId: string | undefined

  for (let segment = firstSegment; ;) {
    // What was found with one LinkedIn account must not show after a switch, so it waits for the verification.
    const isHeldBack = mission.isBound
    for await (const snapshot of readSnapshots(segment, message)) {
      signal.throwIfAborted()
      messageId ??= snapshot.id
      message = { ...snapshot, id: messageId }
      if (!isHeldBack) onAssistantUpdate(uiMessageToTurn(message, true))
    }
    signal.throwIfAborted()

    const handle = localToolRequestFromMessage(message)
    if (!handle) break
    mission.admit(handle)
    await mission.verifyBinding()
    if (!options.onLocalToolRequest(handle)) {
      throw new TurnFailure('failed', 'The accepted local-tool turn could not be checkpointed with the server.')
    }
    message = pausedFor(handle, message, body.turnId)
    onAssistantUpdate(uiMessageToTurn(message, true))

    const continuation = await postLocalToolContinuation(await mission.read(handle), signal, host)
    if (continuation.status === 409) return 'claimed_elsewhere'
    if (!continuation.ok) throw responseFailure(continuation.status, await readJsonObject(continuation))
    if (!continuation.body) throw new TurnFailure('failed', 'The agent response ended unexpectedly.')
    segment = continuation.body
  }

  await mission.verifyBinding()
  if (!options.onTerminalAccepted()) {
    throw new TurnFailure('failed', 'The completed turn could not be checkpointed with the server.')
  }
  onAssistantUpdate(uiMessageToTurn(message, false))
  return 'completed'
}

function pausedFor(handle: LocalToolRequestHandle, message: StreamedMessage, turnId: string): StreamedMessage {
  // The continuation reports the read under the invocation's id, and so closes this step.
  const id = handle.invocationId
  const step: WorkStep = {
    id,
    label: LOCAL_TOOL_ACTIVITY_LABELS[handle.capability],
    state: 'active',
    askMessageId: turnId,
  }
  return {
    ...message,
    parts: [...workStepPartsKeptAcrossPause(message.parts), { type: 'data-work-step', id, data: step }],
  }
}
