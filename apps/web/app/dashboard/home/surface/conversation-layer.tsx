import { after } from '@zenqo/ui/loading/after.ts'
import { lazy, memo, Suspense, useEffect, useState } from 'react'
import { useAgentChatSelector } from '../../chat-session/use-agent-chat.ts'
import type { ChatTab } from '../../chat/chat-tab.tsx'

// Neither belongs to the first screen, and the transcript brings the markdown renderer with it.
const AskConversation = memo(
  lazy(async () => ({ default: (await import('../../chat/ask-conversation.tsx')).AskConversation })),
)
const HistoryTab = lazy(async () => ({ default: (await import('../../chat/history-tab.tsx')).HistoryTab }))

/** The transcript mounts unseen after this, so that it is ready for the first question and pins it at the top. */
const MOUNT_DELAY_MS = 1500

interface ConversationLayerProps {
  isShown: boolean
  tab: ChatTab
  selectionPending: boolean
  onSelect: (conversationId: string) => void
}

export function ConversationLayer({ isShown, tab, selectionPending, onSelect }: ConversationLayerProps) {
  const conversationId = useAgentChatSelector(state => state.conversationId)
  const [isMounted, setMounted] = useState(isShown)
  if (isShown && !isMounted) setMounted(true)
  useEffect(() => after(MOUNT_DELAY_MS, () => setMounted(true)), [])

  if (!isMounted) return null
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
