import type { ChatDocumentRef, ChatFileRef, ChatToolCall, OpenWork, WorkStep } from '@zenqo/contracts/chat/messages.ts'
import type { SemanticReferences } from '@zenqo/contracts/chat/semantic-references.ts'

/** The assistant's message, as far as it has come. */
export interface Answer {
  id: string
  content: string
  toolCalls: ChatToolCall[]
  workSteps: WorkStep[]
  semanticReferences?: SemanticReferences
  files?: ChatFileRef[]
  documents?: ChatDocumentRef[]
  askIds?: string[]
  openWork?: OpenWork
}

export const emptyAnswer = (id: string): Answer => ({ id, content: '', toolCalls: [], workSteps: [] })

/** An event of the answer stream. */
export interface Chunk {
  type: string
  [field: string]: unknown
}

/** A later chunk with the same `id` replaces this one in the client's message. */
export const dataChunk = (name: string, data: unknown, id?: string): Chunk => ({ type: `data-${name}`, id, data })

export const toolInputChunk = ({ toolCallId, toolName, input }: ChatToolCall): Chunk => ({
  type: 'tool-input-available',
  toolCallId,
  toolName,
  input,
})

export const toolResultChunk = ({ toolCallId, output, errorText }: ChatToolCall): Chunk =>
  errorText === undefined
    ? { type: 'tool-output-available', toolCallId, output }
    : { type: 'tool-output-error', toolCallId, errorText }

export const TEXT_ID = 'text'

/** A saved answer as a stream, for a turn that is posted again. */
export function replayChunks(answer: Answer): Chunk[] {
  const { id, content, toolCalls, workSteps, semanticReferences, files, askIds = [], openWork } = answer
  const text = [
    { type: 'text-start', id: TEXT_ID },
    { type: 'text-delta', id: TEXT_ID, delta: content },
    { type: 'text-end', id: TEXT_ID },
  ]
  return [
    { type: 'start', messageId: id },
    ...workSteps.map(step => dataChunk('work-step', step, step.id)),
    ...toolCalls.flatMap(call => [toolInputChunk(call), toolResultChunk(call)]),
    ...(content ? text : []),
    ...(semanticReferences ? [dataChunk('semantic-references', semanticReferences)] : []),
    ...(files ? [dataChunk('files', { files })] : []),
    ...askIds.map(askId => dataChunk('ask', { askId })),
    ...(openWork ? [dataChunk('open-work', openWork)] : []),
    { type: 'finish' },
  ]
}
