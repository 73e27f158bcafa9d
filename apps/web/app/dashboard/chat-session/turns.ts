import type { ChatDocumentRef, ChatFileRef, ChatToolCall, OpenWork, WorkStep } from '@zenqo/contracts/chat/messages.ts'
import type { SemanticReferences } from '@zenqo/contracts/chat/semantic-references.ts'
import type { ChatTurnStopReason } from '@zenqo/contracts/chat/stop-reasons.ts'

/** One message of the user or of the assistant. A turn is never changed in place, so views can memoize on it. */
export interface AgentChatTurn {
  /** The server's message id, or a provisional one until the saved history replaces the turn. */
  id: string
  role: 'user' | 'assistant'
  text: string
  toolParts: readonly ChatToolPart[]
  workSteps: readonly WorkStep[]
  files?: readonly ChatFileRef[]
  documents?: readonly ChatDocumentRef[]
  semanticReferences?: SemanticReferences
  openWork?: OpenWork
  /** Ids of the asks that the turn raised. */
  raisedAsks?: readonly string[]
  /** On a user turn: why its answer stopped. */
  stop?: ChatTurnStopReason
  voice?: TurnVoice
  /** On a user turn: the ids of the files that were sent with it. */
  inputIds?: readonly string[]
  streaming?: boolean
}

export interface ChatToolPart extends ChatToolCall {
  error?: ActionError
  /** The part was streamed into this page. Only such a part may navigate or change the view by itself. */
  live?: true
}

export interface ActionError {
  version: 1
  kind: 'action_error'
  action: string
  title: string
  message: string
  retry: 'safe' | 'unsafe'
  code: string
}

export interface TurnVoice {
  inputId: string
  fileId?: string
  peaks: readonly number[]
  durationSeconds: number
  transcript: string
  audioUrl?: string
}

export type ChatStatus = 'idle' | 'submitted' | 'streaming' | 'error'

export const isTurnRunning = (status: ChatStatus) => status === 'submitted' || status === 'streaming'

/** Whether the server knows a turn by this id. */
export const isCanonicalMessageId = (id: string) => !id.startsWith('local-') && !id.startsWith('recovered-')

export const latestMemberTurn = (turns: readonly AgentChatTurn[]) => turns.findLast(turn => turn.role === 'user')
