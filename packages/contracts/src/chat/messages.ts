import type { SemanticReference, SemanticReferences } from './semantic-references.ts'

// The pieces of a message, as the answer stream and the saved history both carry them.

export interface WorkStep {
  id: string
  label: string
  detail?: string
  state: 'active' | 'done'
  /** "plan", "context" or "answered". A step without a kind reports one piece of work. */
  kind?: string
  /** On the "answered" step: how long the answer took. */
  elapsedMs?: number
  /** The user's turn that the step belongs to. */
  askMessageId?: string
}

export interface ChatToolCall {
  toolCallId: string
  toolName: string
  state?: 'input-streaming' | 'input-available' | 'output-available' | 'output-error'
  input?: unknown
  output?: unknown
  errorText?: string
}

export interface ChatFileRef {
  id: string
  name: string
  mediaType: string
  bytes: number
}

export interface ChatDocumentRef {
  kind: 'document'
  documentId: string
  name: string
}

/** Work that goes on after the answer. */
export interface OpenWork {
  state: 'open' | 'failed' | 'completed'
}

export interface CanonicalChatMessage {
  id: string
  role: 'user' | 'assistant'
  content: string
  toolCalls?: ChatToolCall[]
  workSteps?: WorkStep[]
  files?: ChatFileRef[]
  documents?: ChatDocumentRef[]
  semanticReferences?: SemanticReferences
  /** The older form of `semanticReferences`. */
  peopleAnswer?: { people: SemanticReference[]; totalMatched?: number }
  /** On a user message whose answer is still running or was stopped. */
  turn?: { state: string; reason?: string }
  /** On a user message. */
  openWork?: OpenWork
  /** On a user message: the files or the voice recording sent with it. */
  inputs?: unknown[]
}

/** Response of `GET /api/chat/:id`. */
export interface CanonicalHistory {
  conversation?: { id: string; updatedAt?: string; isArchived?: boolean }
  messages: CanonicalChatMessage[]
}
