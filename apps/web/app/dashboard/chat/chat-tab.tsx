import type { PersonReference } from '@zenqo/contracts/chat/semantic-references.ts'
import { createContext, use, useMemo, useState, type ReactNode } from 'react'

export type ChatTab = 'ask' | 'history'

/** The people of the past conversation that the pointer last rested on. */
export interface HistoryPreview {
  conversationId: string
  people: readonly PersonReference[]
}

interface ChatTabState {
  railTab: ChatTab
  setRailTab: (tab: ChatTab) => void
  historyPreview: HistoryPreview | null
  setHistoryPreview: (preview: HistoryPreview | null) => void
  /** Null while the user follows the end of the conversation. */
  readingTurnId: string | null
  setReadingTurnId: (id: string | null) => void
}

const ChatTabContext = createContext<ChatTabState | null>(null)

/** What Home's conversation view and the rail beside it both need to know. */
export function ChatTabProvider({ children }: { children: ReactNode }) {
  const [railTab, setRailTab] = useState<ChatTab>('ask')
  const [historyPreview, setHistoryPreview] = useState<HistoryPreview | null>(null)
  const [readingTurnId, setReadingTurnId] = useState<string | null>(null)
  if (railTab !== 'history' && historyPreview) setHistoryPreview(null)
  const state = useMemo(
    () => ({ railTab, setRailTab, historyPreview, setHistoryPreview, readingTurnId, setReadingTurnId }),
    [railTab, historyPreview, readingTurnId],
  )
  return <ChatTabContext value={state}>{children}</ChatTabContext>
}

export function useChatTab(): ChatTabState {
  const state = use(ChatTabContext)
  if (!state) throw new Error('useChatTab must be used within ChatTabProvider')
  return state
}
