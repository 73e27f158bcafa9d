/*
 * Builds pieces of a turn from message fields: a tool part with its classified error, the state of
 * open work, and the references of a people answer.
 */
import type { CanonicalChatMessage, ChatToolCall, OpenWork } from '@zenqo/contracts/chat/messages.ts'
import type { SemanticReferences } from '@zenqo/contracts/chat/semantic-references.ts'
import { record } from '@zenqo/contracts/json.ts'
import { actionErrorForToolPart } from '../tool-errors.ts'
import type { ChatToolPart } from '../turns.ts'

// Fields that a streamed message and a saved one have in common.

export function toolPartOf({ toolCallId, toolName, state, input, output, errorText }: ChatToolCall): ChatToolPart {
  // Fields are picked by name, so extra ones on the argument don't reach the part, and undefined
  // ones leave no key behind.
  const part = {
    toolCallId,
    toolName,
    ...(state !== undefined && { state }),
    ...(input !== undefined && { input }),
    ...(output !== undefined && { output }),
    ...(errorText !== undefined && { errorText }),
  }
  const error = actionErrorForToolPart(part)
  return error ? { ...part, error } : part
}

export function openWorkOf(value: unknown): OpenWork | undefined {
  const state = record(value)?.state
  // An unknown state gives undefined, which callers treat as no open work.
  return state === 'open' || state === 'failed' || state === 'completed' ? { state } : undefined
}

export type PeopleAnswer = NonNullable<CanonicalChatMessage['peopleAnswer']>

export function referencesOfPeopleAnswer({ people, totalMatched }: PeopleAnswer): SemanticReferences {
  // Tested against undefined, so a total of 0 is kept.
  return { references: people, ...(totalMatched !== undefined && { totalMatched }) }
}
