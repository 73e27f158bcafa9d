import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { useMemo } from 'react'
import { useAgentChatDispatch } from '../../chat-session/use-agent-chat.ts'
import type { Vote } from './callbacks.ts'

export function useMessageActions() {
  const { sendMessage } = useAgentChatDispatch()
  const scope = useDashboardScope()
  return useMemo(
    () => ({
      /** Replaces the message and all later ones, unless its answer has changed something. */
      editMessage: (messageId: string, newText: string) => sendMessage(newText, { truncateAfterMessageId: messageId }),
      /** Resolves to whether the server took the vote. */
      voteMessage: (messageId: string, score: Vote) =>
        callServer('/api/chat/feedback', { body: { messageId, score }, scope }).then(
          () => true,
          () => false,
        ),
    }),
    [sendMessage, scope],
  )
}
