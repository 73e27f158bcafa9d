import type { TurnPageContext } from '@zenqo/contracts/chat/turn-request.ts'
import { useCallback, useEffect, useEffectEvent, useRef } from 'react'
import { addToDraft } from '../chat-session/add-to-draft.ts'
import { useAgentChatDispatch, useAgentChatSelector, useIsChatBusy } from '../chat-session/use-agent-chat.ts'
import { isTurnRunning } from '../chat-session/turns.ts'
import type { PendingAgentAction } from '../shell-signals/agent-panel.ts'
import { pendingActionKey, pendingActionTurn } from './pending-action-turn.ts'

interface StepInput {
  action: PendingAgentAction
  sentKey: string | undefined
  /** A turn is running, or a conversation is opening. */
  isBusy: boolean
  holdsConversation: boolean
}

/** A prompt joins the open conversation. Every other action starts its own. */
export function nextPendingActionStep({ action, sentKey, isBusy, holdsConversation }: StepInput) {
  if (pendingActionKey(action) === sentKey) return 'drop'
  if (isBusy) return 'wait'
  return action.kind !== 'prompt' && holdsConversation ? 'reset' : 'send'
}

/** The page and the conversation in which an action was asked. While it waits, the user may leave both. */
const askedIn = new WeakMap<PendingAgentAction, { page: TurnPageContext; conversationId: string | null }>()

/**
 * Turns a pending action into exactly one turn, then calls `onSent`, at which the holder clears the action. A repeat is
 * dropped until that turn has ended, or until the returned function is called.
 */
export function usePendingAgentAction(
  action: PendingAgentAction | null | undefined,
  onSent: () => void,
  getPageContext: () => TurnPageContext,
): () => void {
  const { newConversation, sendMessage, canSendIn, editDraft } = useAgentChatDispatch()
  const isBusy = useIsChatBusy()
  const isRunning = useAgentChatSelector(state => isTurnRunning(state.status))
  const conversationId = useAgentChatSelector(state => state.conversationId)
  const holdsConversation = useAgentChatSelector(state => state.conversationId !== null || state.messages.length > 0)
  const sent = useRef<{ key: string; wasCleared: boolean } | null>(null)

  const notifySent = useEffectEvent(() => onSent())
  const originOf = useEffectEvent((pending: PendingAgentAction) => {
    const origin = askedIn.get(pending) ?? { page: getPageContext(), conversationId }
    // A new chat gets its id while its first answer is written.
    if (isRunning) origin.conversationId ??= conversationId
    askedIn.set(pending, origin)
    return origin
  })

  useEffect(() => {
    if (sent.current && !action) sent.current.wasCleared = true
    if (sent.current?.wasCleared && !isBusy) sent.current = null
    if (!action) return
    const origin = originOf(action)
    // The user has opened another conversation. The question waits in the draft of the one in which it was asked.
    if (action.kind === 'prompt' && origin.conversationId !== conversationId) {
      editDraft(origin.conversationId, addToDraft(action.text))
      return notifySent()
    }

    // A voice message that waited for the same answer may just have been sent. A question now would cut it off.
    const mustWait = isBusy || !canSendIn(conversationId)
    const step = nextPendingActionStep({ action, sentKey: sent.current?.key, isBusy: mustWait, holdsConversation })
    if (step === 'reset') newConversation()
    if (step === 'send') {
      sent.current = { key: pendingActionKey(action), wasCleared: false }
      const { text, context } = pendingActionTurn(action, origin.page)
      sendMessage(text, context)
    }
    if (step === 'send' || step === 'drop') notifySent()
  }, [action, isBusy, conversationId, holdsConversation, newConversation, sendMessage, canSendIn, editDraft])

  return useCallback(() => {
    sent.current = null
  }, [])
}
