import type { TurnPageContext } from '@zenqo/contracts/chat/turn-request.ts'
import { useCallback, useEffect, useEffectEvent, useRef } from 'react'
import { useAgentChatDispatch, useAgentChatSelector, useIsChatBusy } from '../chat-session/use-agent-chat.ts'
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

/** The page on which an action was asked. While it waits, the user may leave that, and Home may take it over. */
const askedOn = new WeakMap<PendingAgentAction, TurnPageContext>()

/**
 * Turns a pending action into exactly one turn, then calls `onSent`, at which the holder clears the action. A repeat is
 * dropped until that turn has ended. The returned function forgets what was sent at once.
 */
export function usePendingAgentAction(
  action: PendingAgentAction | null | undefined,
  onSent: () => void,
  getPageContext: () => TurnPageContext,
): () => void {
  const { newConversation, sendMessage } = useAgentChatDispatch()
  const isBusy = useIsChatBusy()
  const holdsConversation = useAgentChatSelector(state => state.conversationId !== null || state.messages.length > 0)
  const sent = useRef<{ key: string; wasCleared: boolean } | null>(null)

  const notifySent = useEffectEvent(() => onSent())
  const pageOf = useEffectEvent((pending: PendingAgentAction) => {
    const page = askedOn.get(pending) ?? getPageContext()
    askedOn.set(pending, page)
    return page
  })

  useEffect(() => {
    if (sent.current && !action) sent.current.wasCleared = true
    if (sent.current?.wasCleared && !isBusy) sent.current = null
    if (!action) return
    const page = pageOf(action)

    const step = nextPendingActionStep({ action, sentKey: sent.current?.key, isBusy, holdsConversation })
    if (step === 'reset') newConversation()
    if (step === 'send') {
      sent.current = { key: pendingActionKey(action), wasCleared: false }
      const { text, context } = pendingActionTurn(action, page)
      sendMessage(text, context)
    }
    if (step === 'send' || step === 'drop') notifySent()
  }, [action, isBusy, holdsConversation, newConversation, sendMessage])

  return useCallback(() => void (sent.current = null), [])
}
