/*
 * Converts a snapshot of the streaming answer into a turn. uiMessageToTurn goes through the parts
 * once and sorts them by type into steps, asks, files, references, open work and tool calls, while
 * answerText picks out the visible text. Nothing is remembered between calls, so each one needs
 * the whole message so far and not just the new parts.
 */
import type { ChatFileRef, ChatToolCall, OpenWork, WorkStep } from '@zenqo/contracts/chat/messages.ts'
import type { SemanticReferences } from '@zenqo/contracts/chat/semantic-references.ts'
import { record } from '@zenqo/contracts/json.ts'
import { filesFromPart, filesFromToolCalls, uniqueFiles } from '../chat-files.ts'
import type { AgentChatTurn, ChatToolPart } from '../turns.ts'
import { openWorkOf, referencesOfPeopleAnswer, toolPartOf, type PeopleAnswer } from './message-fields.ts'

/** A snapshot of the assistant's message while it streams. */
export interface StreamedMessage {
  id: string
  role: 'assistant'
  parts: StreamedPart[]
}

/**
 * The tool's name is left out because `type` carries it: `tool-make_file` stands for make_file.
 */
export interface StreamedPart extends Partial<Omit<ChatToolCall, 'toolName'>> {
  type: string
  id?: string
  text?: string
  data?: unknown
}

const TOOL_PREFIX = 'tool-'

const workStepOf = (part: StreamedPart) =>
  part.type === 'data-work-step' && record(part.data) ? (part.data as WorkStep) : undefined

/** What is left of an answer that pauses for a local read. The continuation streams its text and tools again. */
export function workStepPartsKeptAcrossPause(parts: StreamedPart[]): StreamedPart[] {
  return parts.filter(part => {
    // Parts that aren't work steps give undefined here and are dropped. Plan and context steps
    // stay in any state, others once they are done.
    const step = workStepOf(part)
    return step?.kind === 'plan' || step?.kind === 'context' || step?.state === 'done'
  })
}

/** Text before the last plan step is the agent thinking aloud. */
function answerText(parts: StreamedPart[]): string {
  // Without a plan step findLastIndex gives -1, so the slice starts at 0 and all text counts.
  return parts
    .slice(parts.findLastIndex(part => workStepOf(part)?.kind === 'plan') + 1)
    .filter(part => part.type === 'text')
    .map(part => part.text)
    .join('\n\n')
}

export function uiMessageToTurn({ id, parts }: StreamedMessage, streaming: boolean): AgentChatTurn {
  // Keyed by id, so a later part replaces the earlier form but keeps its place: steps a, p, a come
  // out as the newest a, then p.
  const tools = new Map<string, ChatToolPart>()
  const steps = new Map<string, WorkStep>()
  const asks = new Set<string>()
  const sentFiles: ChatFileRef[] = []
  // For open work and references the last part wins; an open-work part with an unknown state
  // clears the one before.
  let openWork: OpenWork | undefined
  let semanticReferences: SemanticReferences | undefined

  for (const part of parts) {
    const { type, toolCallId } = part
    const data = record(part.data)
    const step = workStepOf(part)
    if (step) steps.set(step.id, step)
    else if (type === 'data-ask' && typeof data?.askId === 'string') asks.add(data.askId)
    else if (type === 'data-open-work') openWork = openWorkOf(data)
    else if (type === 'data-files') sentFiles.push(...filesFromPart(data))
    else if (type === 'data-semantic-references' && data) semanticReferences = part.data as SemanticReferences
    else if (type === 'data-people-answer' && data) {
      semanticReferences = referencesOfPeopleAnswer(part.data as PeopleAnswer)
    } else if (type.startsWith(TOOL_PREFIX) && toolCallId !== undefined) {
      const toolName = type.slice(TOOL_PREFIX.length)
      // The spread part has an optional toolCallId and no toolName, so both are given explicitly.
      tools.set(toolCallId, { ...toolPartOf({ ...part, toolCallId, toolName }), live: true })
    }
  }

  const toolParts = [...tools.values()]
  // Calls that are still running or have failed contribute no files.
  const results = toolParts
    .filter(part => part.state === 'output-available')
    .map(({ toolName, output }) => ({ toolName, result: output }))
  // A file may be both announced in a files part and returned by the tool that made it.
  const files = uniqueFiles([...sentFiles, ...filesFromToolCalls(results)])
  // Empty collections are left out, so `files` and `raisedAsks` are either filled or absent.
  return {
    id,
    role: 'assistant',
    text: answerText(parts),
    toolParts,
    workSteps: [...steps.values()],
    streaming,
    ...(files.length > 0 && { files }),
    ...(semanticReferences && { semanticReferences }),
    ...(openWork && { openWork }),
    ...(asks.size > 0 && { raisedAsks: [...asks] }),
  }
}
