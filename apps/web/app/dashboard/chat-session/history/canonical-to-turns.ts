import type { CanonicalChatMessage } from '@zenqo/contracts/chat/messages.ts'
import { chatTurnStopReasonOf } from '@zenqo/contracts/chat/stop-reasons.ts'
import { record } from '@zenqo/contracts/json.ts'
import { chatDocumentRefs } from '../chat-files.ts'
import type { AgentChatTurn, TurnVoice } from '../turns.ts'
import { referencesOfPeopleAnswer, toolPartOf } from '../turns/message-fields.ts'

export function canonicalToTurns(messages: readonly CanonicalChatMessage[]): AgentChatTurn[] {
  return messages.map(message => {
    const { id, role, content, toolCalls, workSteps, files, documents, peopleAnswer } = message
    const semanticReferences = message.semanticReferences ?? (peopleAnswer && referencesOfPeopleAnswer(peopleAnswer))
    return {
      id,
      role,
      text: content,
      toolParts: toolCalls?.map(toolPartOf) ?? [],
      workSteps: workSteps ?? [],
      ...(files?.length ? { files } : {}),
      ...(documents?.length ? { documents: chatDocumentRefs(documents) } : {}),
      ...(semanticReferences && { semanticReferences }),
      ...(role === 'user' && questionFields(message)),
    }
  })
}

function questionFields({ content, turn, openWork, inputs }: CanonicalChatMessage): Partial<AgentChatTurn> {
  const stop = turn?.state === 'stopped' ? chatTurnStopReasonOf(turn.reason) : null
  const voice = voiceOfInputs(inputs)
  // The answer is still being written, for another window or a turn that the user has left.
  const work = turn && turn.state !== 'stopped' ? ({ state: 'open' } as const) : openWork
  const fields: Partial<AgentChatTurn> = {}
  if (stop) fields.stop = stop
  if (work) fields.openWork = work
  if (voice) fields.voice = { ...voice, transcript: voice.transcript || content }
  else if (inputs?.length) fields.inputIds = inputs.flatMap(input => idOf(input) ?? [])
  return fields
}

function idOf(input: unknown): string | null {
  const id = record(input)?.id
  return typeof id === 'string' ? id : null
}

/** A message whose only input is a recording is a voice message. */
export function voiceOfInputs(inputs: unknown): TurnVoice | undefined {
  if (!Array.isArray(inputs) || inputs.length !== 1) return undefined
  const { id, fileId, mime, peaks, voiceMessage, durationSeconds, transcript } = record(inputs[0]) ?? {}
  if (typeof id !== 'string' || !(voiceMessage === true || Array.isArray(peaks))) return undefined
  if (typeof mime === 'string' && !/^audio\//i.test(mime)) return undefined
  return {
    inputId: id,
    ...(typeof fileId === 'string' && { fileId }),
    peaks: Array.isArray(peaks) ? peaks.filter(peak => typeof peak === 'number') : [],
    durationSeconds: typeof durationSeconds === 'number' && Number.isFinite(durationSeconds) ? durationSeconds : 0,
    transcript: typeof transcript === 'string' ? transcript : '',
  }
}
