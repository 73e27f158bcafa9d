import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { after } from '@zenqo/ui/loading/after.ts'
import { useEffect, useState } from 'react'
import { useAgentChatSelector } from '../chat-session/use-agent-chat.ts'
import { useChatTab } from './chat-tab.tsx'
import { ChatTranscript } from './host/chat-transcript.tsx'
import { readingTurnIdOf } from './host/reading-turn.ts'

const OPENING_INDICATOR_DELAY_MS = 150

/** Home's conversation. `selectionPending` is set while Home waits for one that it asked to open. */
export function AskConversation({ selectionPending = false }: { selectionPending?: boolean }) {
  const { setReadingTurnId } = useChatTab()
  const isLoading = useAgentChatSelector(state => state.isHydrating && state.messages.length === 0)
  return (
    <ChatTranscript presentation="page" onScroll={event => setReadingTurnId(readingTurnIdOf(event.currentTarget))}>
      {selectionPending || isLoading ? <Opening /> : undefined}
    </ChatTranscript>
  )
}

/** Blank at first, since most conversations open too fast for a spinner. */
function Opening() {
  const [isSlow, setSlow] = useState(false)
  useEffect(() => after(OPENING_INDICATOR_DELAY_MS, () => setSlow(true)), [])
  return isSlow && <EmptyState variant="pending" status="Opening conversation" />
}
