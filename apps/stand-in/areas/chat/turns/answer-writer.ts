import type { ChatFileRef, ChatToolCall, WorkStep } from '@zenqo/contracts/chat/messages.ts'
import { referenceIdentity, type SemanticReference } from '@zenqo/contracts/chat/semantic-references.ts'
import { type Answer, type Chunk, dataChunk, TEXT_ID, toolInputChunk, toolResultChunk } from './answer.ts'

const WORD_MS = 20
/** Long enough to see a step while it is active. */
const TOOL_MS = 250

/** What a rule or a scene writes its answer with. Each call goes into the stream and into the saved message. */
export interface AnswerWriter {
  step(step: Omit<WorkStep, 'id' | 'askMessageId'> & { id?: string }): string
  /** Runs a tool under a step that goes from "active" to "done", and returns its output. */
  tool<Output>(toolName: string, input: object, label: string, work: () => Promise<Output>): Promise<Output>
  /** Reports a tool call that has already ended, without a step. */
  toolResult(toolName: string, result: { output: unknown } | { errorText: string }, input?: object): void
  /** Appends markdown, word by word; with a `wordMs` of 0, all at once. */
  say(text: string, wordMs?: number): Promise<void>
  /** The records that the text names. */
  refer(references: SemanticReference[], totalMatched?: number): void
  attach(files: ChatFileRef[]): void
  raiseAsk(askId: string): void
  /** A data part that isn't saved. */
  data(name: string, data: unknown): void
  /** Throws once the turn is stopped. */
  pause(delayMs: number): Promise<void>
}

export interface WriterOptions {
  answer: Answer
  questionId: string
  emit(chunk: Chunk): void
  pause(delayMs: number): Promise<void>
}

export function createAnswerWriter({ answer, questionId, emit, pause }: WriterOptions) {
  let isTextOpen = false

  function startCall(toolName: string, input: object) {
    const toolCallId = `${answer.id}-call-${answer.toolCalls.length + 1}`
    emit(toolInputChunk({ toolCallId, toolName, input }))
    return (result: { output: unknown } | { errorText: string }) => {
      const state = 'output' in result ? 'output-available' : 'output-error'
      const call: ChatToolCall = { toolCallId, toolName, input, state, ...result }
      answer.toolCalls.push(call)
      emit(toolResultChunk(call))
    }
  }

  const writer: AnswerWriter = {
    step({ id = `${answer.id}-step-${answer.workSteps.length + 1}`, ...fields }) {
      const step = { id, ...fields, askMessageId: questionId }
      const index = answer.workSteps.findIndex(earlier => earlier.id === id)
      answer.workSteps[index < 0 ? answer.workSteps.length : index] = step
      emit(dataChunk('work-step', step, id))
      return id
    },
    async tool(toolName, input, label, work) {
      const id = writer.step({ label, state: 'active' })
      const endCall = startCall(toolName, input)
      await pause(TOOL_MS)
      const output = await work()
      endCall({ output })
      writer.step({ id, label, state: 'done' })
      return output
    },
    toolResult: (toolName, result, input = {}) => startCall(toolName, input)(result),
    async say(text, wordMs = WORD_MS) {
      if (!isTextOpen) emit({ type: 'text-start', id: TEXT_ID })
      isTextOpen = true
      for (const delta of wordMs > 0 ? text.split(/(?<=\S)(?=\s)/) : [text]) {
        await pause(wordMs)
        answer.content += delta
        emit({ type: 'text-delta', id: TEXT_ID, delta })
      }
    },
    refer(references, totalMatched) {
      const distinct = [...new Map(references.map(reference => [referenceIdentity(reference), reference])).values()]
      answer.semanticReferences = { references: distinct, ...(totalMatched !== undefined && { totalMatched }) }
      emit(dataChunk('semantic-references', answer.semanticReferences, 'references'))
    },
    attach(files) {
      answer.files = [...(answer.files ?? []), ...files]
      emit(dataChunk('files', { files }))
    },
    raiseAsk(askId) {
      answer.askIds = [...(answer.askIds ?? []), askId]
      emit(dataChunk('ask', { askId }))
    },
    data: (name, data) => emit(dataChunk(name, data)),
    pause,
  }

  return {
    writer,
    /** Ends the text, as a stream must before it ends. */
    endText() {
      if (isTextOpen) emit({ type: 'text-end', id: TEXT_ID })
      isTextOpen = false
    },
  }
}
