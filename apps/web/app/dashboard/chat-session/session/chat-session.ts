import { isSameJson } from '@zenqo/contracts/json.ts'
import type { Stop } from '@zenqo/contracts/time.ts'
import type { AgentChatDispatch, AgentChatState } from '../chat-state.ts'
import { isTurnRunning } from '../turns.ts'
import type { WorkingSelection } from '../working-selection.ts'
import {
  cancelConversationPreview,
  hydrateConversation,
  newConversation,
  previewConversation,
  setDraft,
} from './conversations.ts'
import { recoverInitialTurnOnMount } from './recovery.ts'
import { noteConversationUpdated, reconcileConversation } from './refresh.ts'
import { resendLatestTurn, sendMessage, stopTurn } from './send-message.ts'
import { SessionCore, type SessionOptions } from './session-core.ts'

/** The conversation with the assistant, for one account and one lease. It runs outside React. */
export interface AgentChatSession {
  getState(): AgentChatState
  subscribe(listener: () => void): Stop
  dispatch: AgentChatDispatch
  setWorkingSelection(selection: WorkingSelection | null): void
  /** After the returned function was called, no late answer changes anything. */
  open(): Stop
  /** Reads each group's latest fill turn, and follows them. */
  followGroupFills(): Stop
}

export function createAgentChatSession(options: SessionOptions): AgentChatSession {
  const session = new SessionCore(options)
  let hasTriedRecovery = false

  function setWorkingSelection(workingSelection: WorkingSelection | null) {
    if (!isSameJson(workingSelection, session.state.workingSelection)) session.update({ workingSelection })
  }

  return {
    getState: () => session.state,
    subscribe: session.subscribe,
    setWorkingSelection,
    dispatch: {
      sendMessage: (text, sendOptions) => sendMessage(session, text, sendOptions),
      resendLatestTurn: () => resendLatestTurn(session),
      stop: () => void stopTurn(session),
      canSendIn(id) {
        const { conversationId, isHydrating, status } = session.state
        return !session.isClosed && id === conversationId && !isHydrating && !isTurnRunning(status)
      },
      setDraft: text => setDraft(session, text),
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
      session.isClosed = false
      // A lapsed lease starts a session too. It must not spend one of the turn's attempts while offline.
      if (options.hasAccess && !hasTriedRecovery) void recoverInitialTurnOnMount(session)
      hasTriedRecovery = true
      return () => {
        session.isClosed = true
        session.beginThread()
        session.update({ status: 'idle', isHydrating: false })
      }
    },
    followGroupFills: () => (options.hasAccess ? session.groupFills.follow() : () => {}),
  }
}
