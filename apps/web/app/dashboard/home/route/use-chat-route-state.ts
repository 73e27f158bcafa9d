import { useChatTab } from '../../chat/chat-tab.tsx'
import { useRouteStateRegistration } from '../../navigation/route-state.ts'

/** Keeps the tab with its entry of the history. The unsent draft is the session's own, and stays as it is. */
export function useChatRouteState(urlId: string | null): void {
  const { railTab, setRailTab } = useChatTab()
  useRouteStateRegistration({
    key: 'chat.active-tab',
    capture: () => railTab,
    restore(tab) {
      if (!urlId && (tab === 'ask' || tab === 'history')) setRailTab(tab)
    },
  })
}
