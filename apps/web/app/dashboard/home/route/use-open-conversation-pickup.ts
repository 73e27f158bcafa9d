import { isUuid } from '@zenqo/contracts/fields.ts'
import { tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { chatConversationDisplay } from '@zenqo/local-db/display/chat-conversation.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { useEffect } from 'react'
import { useAgentChatDispatch } from '../../chat-session/use-agent-chat.ts'

/** Tells the chat when the mirror shows that the open conversation changed in another window or on another device. */
export function useOpenConversationPickup(conversationId: string | null): void {
  const { noteConversationUpdated } = useAgentChatDispatch()
  const [row] = useRows(
    ({ userId, workspaceId }) =>
      isUuid(conversationId)
        ? sql<Row>`SELECT id, created_at, updated_at FROM chat_conversations
            WHERE id = ${conversationId} AND user_id = ${userId} AND workspace_id = ${workspaceId} LIMIT 1`
        : null,
    { acquisitions: tableAcquisitions('chat_conversations') },
  ).data
  const conversation = row && chatConversationDisplay(row)
  const updatedAt = conversation?.id === conversationId ? conversation.updatedAt : null
  useEffect(() => {
    if (conversationId && updatedAt) noteConversationUpdated(conversationId, updatedAt)
  }, [conversationId, updatedAt, noteConversationUpdated])
}
