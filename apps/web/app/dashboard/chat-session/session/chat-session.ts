import { isSameJson } from '@zenqo/contracts/json.ts'
import type { Stop } from '@zenqo/contracts/time.ts'
import type { AgentChatDispatch, AgentChatState } from '../chat-state.ts'
import { isTurnRunning } from '../turns.ts'
import type { WorkingSelection } from '../working-selection.ts'
import {
  cancelConversationPreview,
  editDraft,
  hydrateConversation,
  newConversation,
  previewConversation,
  setDraft,
} from './conversations.ts'
import { recoverInitialTurn } from './recovery.ts'
import { noteConversationUpdated, reconcileConversation } from './refresh.ts'
import { resendLatestTurn, sendMessage, sendVoiceMessage, stopTurn } from './send-message.ts'
import { SessionCore, type SessionOptions } from './session-core.ts'

/** The conversation with the assistant, for one account and one database. It runs outside React. */
export interface AgentChatSession {
  getState(): AgentChatState
  subscribe(listener: () => void): Stop
  dispatch: AgentChatDispatch
  setWorkingSelection(selection: WorkingSelection | null): void
  /** After the returned function was called, no late answer changes anything. */
  open(): Stop
  /** To call with each new lease: goes on with what a reload or an outage has interrupted. */
  resume(): void
  /** Reads each group's latest fill turn, and follows them until the lease lapses. */
  followGroupFills(): Stop
}

export function createAgentChatSession(options: SessionOptions): AgentChatSession {
  const session = new SessionCore(options)
  let isMount = true

  function setWorkingSelection(workingSelection: WorkingSelection | null) {
    if (!isSameJson(workingSelection, session.state.workingSelection)) session.update({ workingSelection })
  }

  return {
    getState: () => session.state,
    subscribe: session.subscribe,
    setWorkingSelection,
    dispatch: {
      sendMessage: (text, sendOptions) => sendMessage(session, text, sendOptions),
      sendVoiceMessage: (id, sendOptions) => sendVoiceMessage(session, id, sendOptions),
      resendLatestTurn: () => resendLatestTurn(session),
      stop: () => void stopTurn(session),
      canSendIn(id) {
        const { conversationId, isHydrating, status } = session.state
        if (session.isClosed) return false
        if (id === conversationId) return !isHydrating && !isTurnRunning(status)
        return [...session.runningTurns].every(turn => turn.conversationId !== id)
      },
      setDraft: text => setDraft(session, text),
      editDraft: (id, edit) => editDraft(session, id, edit),
      newConversation: () => newConversation(session),
      hydrateConversation: id => hydrateConversation(session, id),
      reconcileConversation: () => reconcileConversation(session),
      noteConversationUpdated: (id, updatedAt) => noteConversationUpdated(session, id, updatedAt),
      previewConversation: id => previewConversation(session, id),
      cancelConversationPreview: id => cancelConversationPreview(session, id),
      setNetworkWorkingContext: context => setWorkingSelection(context ? { context } : null),
      clearWorkingContext(expected) {
        if (!expected || expected === session.state.workingSelection) setWorkingSelection(null)
      },
    },

    open() {
      session.open()
      return () => {
        session.close()
        session.update({ status: 'idle', isHydrating: false })
      }
    },

    resume() {
      const { conversationId } = session.state
      const couldNotLoad = conversationId && session.turns.length === 0 && !session.isBusy
      if (couldNotLoad) void hydrateConversation(session, conversationId)
      void recoverInitialTurn(session, isMount)
      isMount = false
    },
    followGroupFills: session.groupFills.follow,
  }
}
