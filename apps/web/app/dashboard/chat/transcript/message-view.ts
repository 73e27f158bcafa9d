import type { ChatDocumentRef, ChatFileRef, WorkStep } from '@zenqo/contracts/chat/messages.ts'
import type { PersonReference, SemanticReferences } from '@zenqo/contracts/chat/semantic-references.ts'
import type { ReactNode } from 'react'
import type { AgentChatTurn, ChatStatus, ChatToolPart } from '../../chat-session/turns.ts'
import type { ChatMessageCallbacks } from '../message/callbacks.ts'

/** The full page, or the narrow panel beside another screen. */
export type Presentation = 'page' | 'panel'

export interface PeopleAnswerView {
  people: readonly PersonReference[]
  totalMatched?: number | undefined
}

export interface ChatMessageView {
  id: string
  role: 'user' | 'assistant'
  text: string
  toolParts: readonly ChatToolPart[]
  workSteps: readonly WorkStep[]
  streaming?: true
  files?: readonly ChatFileRef[]
  documents?: readonly ChatDocumentRef[]
  semanticReferences?: SemanticReferences
  /** Only messages that come straight from the history have it. */
  peopleAnswer?: PeopleAnswerView
}

/** Begins the ids of voice messages that are not sent yet. They stay below all questions and answers. */
export const UNSENT_ID_PREFIX = 'voice-'

/** An entry renders again only when one of its fields changes identity. */
export interface TranscriptEntry {
  id: string
  message: ChatMessageView
  callbacks?: ChatMessageCallbacks | undefined
  /** Replaces the bubble of a user turn. */
  body?: ReactNode
  /** Shown under a user turn. */
  stop?: ReactNode
}

const views = new WeakMap<AgentChatTurn, ChatMessageView>()

/** Cached, so that a streamed word leaves the views of all other turns identical. */
export function toChatMessageView(turn: AgentChatTurn): ChatMessageView {
  const { id, role, text, toolParts, workSteps, streaming, files, documents, semanticReferences } = turn
  const view = views.get(turn) ?? {
    id,
    role,
    text,
    toolParts,
    workSteps,
    ...(streaming && { streaming }),
    ...(files?.length ? { files } : {}),
    ...(documents?.length ? { documents } : {}),
    ...(semanticReferences && { semanticReferences }),
  }
  views.set(turn, view)
  return view
}

export function showsThinkingLine(status: ChatStatus, messages: readonly AgentChatTurn[]): boolean {
  if (status === 'submitted') return true
  if (status !== 'streaming') return false
  const last = messages.at(-1)
  if (last?.role !== 'assistant') return true
  // An answer that streams without text shows a working row of its own.
  const hasWorkingRow = last.streaming && last.text === ''
  return !last.text.trim() && !hasWorkingRow
}
