import { record } from '@zenqo/contracts/json.ts'
import { use } from 'react'
import { AgentChatContext } from '../../chat-session/use-agent-chat.ts'
import { useChatTab } from '../../chat/chat-tab.tsx'
import { useRouteStateRegistration } from '../../navigation/route-state.ts'

/** Keeps the tab and the unsent draft with their entry of the history. */
export function useChatRouteState(urlId: string | null): void {
  const { railTab, setRailTab } = useChatTab()
  // Read on demand: a subscription would render Home again for every key.
  const chat = use(AgentChatContext)!

  useRouteStateRegistration({
    key: 'chat.active-tab',
    capture: () => railTab,
    restore(tab) {
      if (!urlId && (tab === 'ask' || tab === 'history')) setRailTab(tab)
    },
  })
  useRouteStateRegistration({
    key: 'chat.unsent-draft',
    capture() {
      const { conversationId, draft, draftGeneration } = chat.getState()
      return { conversationId, draft, draftGeneration }
    },
    restore(value) {
      const { conversationId, draft, draftGeneration } = record(value) ?? {}
      const now = chat.getState()
      const isSameThread = conversationId === now.conversationId && draftGeneration === now.draftGeneration
      if (typeof draft === 'string' && isSameThread && (!urlId || urlId === conversationId))
        chat.dispatch.setDraft(draft)
    },
  })
}
