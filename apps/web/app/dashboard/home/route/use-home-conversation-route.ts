import { createObservable } from '@zenqo/contracts/observable.ts'
import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react'
import { useAgentChatDispatch, useAgentChatSelector } from '../../chat-session/use-agent-chat.ts'
import { useChatTab } from '../../chat/chat-tab.tsx'
import {
  CONVERSATION_PARAM,
  HOME_CONVERSATION_VIEW,
  HOME_VIEW_PARAM,
  homeHref,
} from '../../navigation/conversation-address.ts'
import { useLocalRouter, useSearchParams } from '../../navigation/router.ts'
import { isSelectionPending, reconcileRoute, ROUTE_START } from './conversation-route.ts'
import { useChatRouteState } from './use-chat-route-state.ts'
import { useOpenConversationPickup } from './use-open-conversation-pickup.ts'

const asksForConversationView = (query: URLSearchParams) => query.get(HOME_VIEW_PARAM) === HOME_CONVERSATION_VIEW

export const opensInConversation = (query: URLSearchParams): boolean =>
  asksForConversationView(query) || Boolean(query.get(CONVERSATION_PARAM))

/** Keeps the address and the open conversation in step. `onOpenRequest` runs when a link asks for the conversation view. */
export function useHomeConversationRoute(onOpenRequest: () => void) {
  const { replace } = useLocalRouter()
  const query = useSearchParams()
  const urlId = query.get(CONVERSATION_PARAM) || null
  const openId = useAgentChatSelector(state => state.conversationId)
  const { hydrateConversation, newConversation } = useAgentChatDispatch()
  const { setRailTab } = useChatTab()
  const [store] = useState(() => createObservable(ROUTE_START))
  const memory = useSyncExternalStore(store.subscribe, store.getState)
  useChatRouteState(urlId)
  useOpenConversationPickup(openId)

  /** Other parameters stay; "view" is a request, and goes once it is taken. */
  function rewriteAddress(conversationId: string | null) {
    const next = new URLSearchParams(query)
    next.delete(HOME_VIEW_PARAM)
    if (conversationId) next.set(CONVERSATION_PARAM, conversationId)
    else next.delete(CONVERSATION_PARAM)
    replace(homeHref(next), { scroll: false })
  }

  const reconcile = useEffectEvent((isViewAsked: boolean, addressed: string | null, open: string | null) => {
    const step = reconcileRoute(store.getState(), addressed, open)
    store.setState(step.memory)
    if (step.open) void hydrateConversation(step.open)
    if (isViewAsked) onOpenRequest()
    if (step.address !== undefined) rewriteAddress(step.address)
    else if (isViewAsked) rewriteAddress(addressed)
  })
  const isViewAsked = asksForConversationView(query)
  useEffect(() => reconcile(isViewAsked, urlId, openId), [isViewAsked, urlId, openId])

  return {
    selectionPending: isSelectionPending(memory, urlId, openId),
    newChat() {
      const isChange = urlId !== null || openId !== null
      store.setState({ lastUrlId: urlId, pending: isChange ? { kind: 'new-chat', urlId, openId } : null })
      newConversation()
      rewriteAddress(null)
      setRailTab('ask')
    },
    selectConversation(id: string) {
      const isChange = urlId !== id || openId !== id
      store.setState({ lastUrlId: urlId, pending: isChange ? { kind: 'selection', id, priorUrlId: urlId } : null })
      void hydrateConversation(id)
      rewriteAddress(id)
      setRailTab('ask')
    },
  }
}
