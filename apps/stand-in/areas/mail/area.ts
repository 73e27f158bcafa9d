import { z } from 'zod'
import { readBody } from '../../http/read-body.ts'
import { defineArea } from '../area.ts'

const BodyFetch = z.object({ payload: z.object({ messageId: z.guid() }) })

export default defineArea(({ database, signedIn }) => ({
  'POST /api/effects/mail.bodyFetch': signedIn(async ({ request, account }) => {
    const { messageId } = (await readBody(request, BodyFetch)).payload
    const { rows } = await database.read(reader =>
      reader.query(
        `SELECT b.body_text AS "bodyText", b.body_html AS "bodyHtml"
         FROM mail_bodies AS b JOIN mailbox_messages AS m ON m.id = b.message_id
         WHERE m.id = $1 AND m.user_id = $2 AND m.workspace_id = $3`,
        [messageId, account.userId, account.workspaceId],
      ),
    )
    return Response.json(rows[0] ? { ok: true, data: rows[0] } : { ok: false, message: 'There is no such mail' })
  }),
}))
