import type { ChatPageContext } from './chat-request.ts'
import type { ChatTurnStopReason } from './stop-reasons.ts'
import type { ChatWorkingContext } from './working-context.ts'

export const ANSWER_STREAM_VERSION = 'zenqo.answer-stream.v1'

export interface ChatWireMessage {
  role: 'user' | 'assistant'
  content: string
}

/** The record that the page shows. */
export interface PageEntityRef {
  kind: 'contact' | 'company' | 'event' | 'task' | 'message' | 'group'
  id: string
  label?: string
}

/** What a turn says about where the user is. */
export interface TurnPageContext {
  pageContext?: ChatPageContext
  /** The server drops a reference that comes without `pageContext`. */
  pageEntityRef?: PageEntityRef
  workingContext?: ChatWorkingContext
}

/** Asks the assistant to fill a new group with people. */
export interface GroupCreation {
  groupId: string
  name?: string
}

/** The body of `POST /api/chat`. */
export interface ChatTurnRequest extends TurnPageContext {
  /** The same on every repeated post, so that the server runs the turn once. */
  turnId: string
  /** The conversation so far, ending with the user's new message. */
  messages: ChatWireMessage[]
  /** Null starts a new conversation. */
  conversationId: string | null
  /** The device that can run local reads for this turn. */
  initiatingDeviceId?: string
  localToolProtocolVersion?: string
  surface: 'desktop' | 'web'
  /** An edit: the server removes this message and all later ones. */
  truncateAfterMessageId?: string
  groupCreation?: GroupCreation
  inputIds?: string[]
  answerStreamVersion: typeof ANSWER_STREAM_VERSION
}

export type ChatTurnPhase = 'answering' | 'waiting_for_device'

/** The body of `POST /api/chat/turns/stop`. */
export interface ChatTurnStopRequest {
  conversationId: string | null
  turnId: string
  reason: ChatTurnStopReason
  phase: ChatTurnPhase
}
