import type { CanonicalChatMessage } from '@zenqo/contracts/chat/messages.ts'
import type { GroupCreation, TurnPageContext } from '@zenqo/contracts/chat/turn-request.ts'
import type { ChatWorkingContext } from '@zenqo/contracts/chat/working-context.ts'
import type { GroupFillTurn } from '@zenqo/local-db/outbox/groups/fill-turns.ts'
import type { AgentChatTurn, ChatStatus, TurnVoice } from './turns.ts'
import type { WorkingSelection } from './working-selection.ts'

export interface AgentChatState {
  /** Null for a new chat that the server has not saved yet. */
  conversationId: string | null
  messages: readonly AgentChatTurn[]
  status: ChatStatus
  /** A sentence for the user. */
  error: string | null
  /** A conversation is opening, and nothing of it can be shown yet. */
  isHydrating: boolean
  /** The composer's unsent text in the open conversation. */
  draft: string
  workingSelection: WorkingSelection | null
  /** The desktop runs local tools itself, and never waits for the browser extension. */
  extensionDeviceStatus: 'idle'
  /** By group id. */
  groupFillTurns: Readonly<Record<string, GroupFillTurn>>
}

export interface VoiceMessage extends Omit<TurnVoice, 'fileId'> {
  /** The server refused the turn because the recording holds no speech. A new chat can have its id by then. */
  onNoSpeech?: (conversationId: string | null) => void
}

export interface SendOptions extends TurnPageContext {
  /** Its transcript is sent in place of the text. */
  voice?: VoiceMessage
  inputIds?: readonly string[]
  groupCreation?: GroupCreation
  /** An edit: this message and all later ones are replaced. */
  truncateAfterMessageId?: string
}

/** One object for the life of a session. */
export interface AgentChatDispatch {
  /** Leaves the draft alone: the composer clears it. Blank text does nothing. */
  sendMessage(text: string, options?: SendOptions): void
  /** Sends the latest question again in its own place. Views take it from `useThreadHost`, which knows when that is safe. */
  resendLatestTurn(): void
  stop(): void
  /** Sends it in its conversation, open or not, for which `canSendIn` must be true. */
  sendVoiceMessage(conversationId: string | null, options: SendOptions & { voice: VoiceMessage }): void
  /** Whether no turn is running in that conversation, and it isn't loading. */
  canSendIn(conversationId: string | null): boolean
  setDraft(text: string): void
  /** Changes the draft of any conversation. Returns whether it is the open one. */
  editDraft(conversationId: string | null, edit: (draft: string) => string): boolean
  newConversation(): void
  hydrateConversation(conversationId: string): Promise<void>
  /** Returns whether the server's history replaced the turns. While the chat is busy, the refresh is put off. */
  reconcileConversation(): Promise<boolean>
  /** Reports the update time of a conversation's row, so that changes made elsewhere are picked up. */
  noteConversationUpdated(conversationId: string, updatedAt: string): void
  previewConversation(conversationId: string): Promise<CanonicalChatMessage[]>
  cancelConversationPreview(conversationId: string): void
  setNetworkWorkingContext(context: ChatWorkingContext | null | undefined): void
  /** With `expected`, only while that is still the working selection. */
  clearWorkingContext(expected?: WorkingSelection): void
}
