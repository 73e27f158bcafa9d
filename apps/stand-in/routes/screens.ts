import { z } from 'zod'
import type { ServerDatabase } from '../database/server-database.ts'
import type { Routes } from '../http/routes.ts'
import type { Sessions } from '../sessions/sessions.ts'

const BodyFetch = z.object({ payload: z.object({ messageId: z.guid() }) })

/** What single screens ask for beside their mirrored rows. */
export function screenRoutes(sessions: Sessions, openDatabase: () => Promise<ServerDatabase>): Routes {
  return {
    /** The sample has no groups that the assistant left half made. */
    'POST /api/groups/drafts': () => new Response(null, { status: 204 }),
    'POST /api/effects/mail.bodyFetch': async ({ request }) => {
      const account = sessions.accountOf(request)
      if (!account) return new Response(null, { status: 401 })
      const { messageId } = BodyFetch.parse(await request.json()).payload
      const database = await openDatabase()
      const { rows } = await database.read(reader =>
        reader.query(
          `SELECT b.body_text AS "bodyText", b.body_html AS "bodyHtml"
           FROM mail_bodies AS b JOIN mailbox_messages AS m ON m.id = b.message_id
           WHERE m.id = $1 AND m.user_id = $2 AND m.workspace_id = $3`,
          [messageId, account.userId, account.workspaceId],
        ),
      )
      return Response.json(rows[0] ? { ok: true, data: rows[0] } : { ok: false, message: 'There is no such mail' })
    },
  }
}
