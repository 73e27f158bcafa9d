import { lazy, memo, Suspense, useEffect, useState } from 'react'
import { useAgentChatSelector } from '../../chat-session/use-agent-chat.ts'
import type { ChatTab } from '../../chat/chat-tab.tsx'

// Neither belongs to the first screen, and the transcript brings the markdown renderer with it.
const loadConversation = () => import('../../chat/ask-conversation.tsx')
const AskConversation = memo(lazy(async () => ({ default: (await loadConversation()).AskConversation })))
const HistoryTab = lazy(async () => ({ default: (await import('../../chat/history-tab.tsx')).HistoryTab }))

const PRELOAD_DELAY_MS = 1500

interface ConversationLayerProps {
  isShown: boolean
  tab: ChatTab
  selectionPending: boolean
  onSelect: (conversationId: string) => void
}

export function ConversationLayer({ isShown, tab, selectionPending, onSelect }: ConversationLayerProps) {
  const conversationId = useAgentChatSelector(state => state.conversationId)
  const [wasShown, setShown] = useState(isShown)
  if (isShown && !wasShown) setShown(true)
  useEffect(() => {
    // A failed load is reported when the view is shown.
    const timer = setTimeout(() => void loadConversation().catch(() => {}), PRELOAD_DELAY_MS)
    return () => clearTimeout(timer)
  }, [])

  if (!wasShown) return null
  return (
    <Suspense key={tab}>
      {tab === 'history' ? (
        <HistoryTab activeConversationId={conversationId} onSelect={onSelect} />
      ) : (
        <AskConversation selectionPending={selectionPending} />
      )}
    </Suspense>
  )
}
