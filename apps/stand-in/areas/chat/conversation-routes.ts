import { messageVoteSchema, renameConversationSchema } from '@zenqo/contracts/chat/conversations.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { z } from 'zod'
import { ownedBy, readRows, writeRows } from '../../database/query.ts'
import { readBody } from '../../http/read-body.ts'
import { HttpError } from '../../http/responses.ts'
import type { Routes } from '../../http/routes.ts'
import type { AreaContext } from '../area.ts'
import { readConversation, SURFACE } from './conversation-rows.ts'
import { readHistory } from './history.ts'
import { searchConversations } from './search.ts'
import { runningTurns } from './turns/runs.ts'

const Limit = z.coerce.number().int().min(1).max(100).catch(20)

export function conversationRoutes(server: AreaContext): Routes {
  const { database, signedIn } = server

  async function findTextingThreads(account: AccountScope) {
    const rows = await readRows(
      database,
      sql<{ id: string }>`
        SELECT id FROM chat_conversations c WHERE ${ownedBy(account, 'c')} AND ${SURFACE} = 'texting'`,
    )
    return rows.map(({ id }) => id)
  }

  return {
    'GET /api/chat/conversations': signedIn(async ({ url, account }) => {
      const conversations = await readRows(
        database,
        sql`SELECT id, title, updated_at AS "updatedAt",
            (SELECT left(content, 300) FROM chat_messages m WHERE m.conversation_id = c.id AND content <> ''
              ORDER BY m.created_at DESC, role LIMIT 1) AS preview
          FROM chat_conversations c
          WHERE ${ownedBy(account, 'c')} AND is_archived = 0 AND ${SURFACE} = 'app'
          ORDER BY updated_at DESC, id LIMIT ${Limit.parse(url.searchParams.get('limit'))}`,
      )
      return Response.json({ conversations, excludedIds: await findTextingThreads(account) })
    }),
    'GET /api/chat/qiro-thread': signedIn(async ({ account }) => {
      const [conversationId = null] = await findTextingThreads(account)
      return Response.json({ conversationId, linked: conversationId !== null })
    }),
    'GET /api/chat/search': signedIn(async ({ url, account }) =>
      Response.json(await searchConversations(database, account, url.searchParams.get('q') ?? '')),
    ),
    'GET /api/chat/:id': signedIn(async ({ account, parameters: { id = '' } }) =>
      Response.json(await readHistory(server, account, id)),
    ),
    'PATCH /api/chat/:id': signedIn(async ({ request, account, parameters }) => {
      const { title } = await readBody(request, renameConversationSchema)
      const { id } = await readConversation(database, account, parameters.id ?? '')
      await writeRows(database, sql`UPDATE chat_conversations SET title = ${title} WHERE id = ${id}`)
      return Response.json({ ok: true })
    }),
    'DELETE /api/chat/:id': signedIn(async ({ account, parameters }) => {
      const { id } = await readConversation(database, account, parameters.id ?? '')
      for (const run of server.shared(runningTurns).values()) if (run.conversationId === id) await run.stop('stopped')
      await writeRows(database, sql`DELETE FROM chat_conversations WHERE id = ${id}`)
      return Response.json({ ok: true })
    }),
    'POST /api/chat/feedback': signedIn(async ({ request, account }) => {
      const { messageId, score } = await readBody(request, messageVoteSchema)
      const voted = await writeRows(
        database,
        sql`UPDATE agent_runs r SET feedback = ${score}, feedback_at = now()
          WHERE assistant_message_id::text = ${messageId} AND ${ownedBy(account, 'r')} RETURNING id`,
      )
      if (voted.length === 0) throw new HttpError(404, { code: 'NOT_FOUND' })
      return Response.json({ ok: true })
    }),
  }
}
