import type { ConversationSearch } from '@zenqo/contracts/chat/conversations.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { contains, ownedBy, readRows } from '../../database/query.ts'
import type { ServerDatabase } from '../../database/server-database.ts'
import { SURFACE } from './conversation-rows.ts'

const MAX_RESULTS = 30
const SNIPPET_LEAD = 50
const SNIPPET_LENGTH = 180

/** One result for each conversation whose title or messages hold the text, the newest first. */
export async function searchConversations(
  database: ServerDatabase,
  account: AccountScope,
  text: string,
): Promise<ConversationSearch> {
  const rows = await readRows(
    database,
    sql<{ conversationId: string; title: string | null; surface: string; at: Date; content: string }>`
      SELECT c.id AS "conversationId", c.title, ${SURFACE} AS surface, m.created_at AS at, m.content
      FROM chat_conversations c, LATERAL (
        SELECT created_at, content, ${contains(sql`content`, text)} AS is_match FROM chat_messages
        WHERE conversation_id = c.id ORDER BY is_match DESC, created_at DESC LIMIT 1
      ) m
      WHERE ${ownedBy(account, 'c')} AND c.is_archived = 0 AND (m.is_match OR ${contains(sql`c.title`, text)})
      ORDER BY m.created_at DESC LIMIT ${MAX_RESULTS}`,
  )
  const [oldest] = await readRows(
    database,
    sql<{ at: Date | null }>`SELECT min(created_at) AS at FROM chat_conversations c WHERE ${ownedBy(account, 'c')}`,
  )
  return {
    results: rows.map(({ content, at, ...result }) => ({
      ...result,
      at: at.toISOString(),
      snippet: snippetOf(content, text),
    })),
    coverage: { chatsSince: oldest?.at?.toISOString() ?? null },
  }
}

function snippetOf(markdown: string, text: string) {
  const plain = markdown.replace(/^[->] |\*\*|\\/gm, '').replace(/\s+/g, ' ')
  const start = plain.lastIndexOf(' ', plain.toLowerCase().indexOf(text.toLowerCase()) - SNIPPET_LEAD) + 1
  return (start > 0 ? '…' : '') + plain.slice(start, start + SNIPPET_LENGTH)
}
