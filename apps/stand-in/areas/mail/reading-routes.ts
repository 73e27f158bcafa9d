import { normalizeStoredContentId } from '@zenqo/contracts/mail/content-id.ts'
import { ATTACHMENTS_PATH, INVITE_RESPONSES } from '@zenqo/contracts/mail/effects.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { z } from 'zod'
import { readBody } from '../../http/read-body.ts'
import { HttpError } from '../../http/responses.ts'
import type { Routes } from '../../http/routes.ts'
import { sampleFile } from '../../sample/files/sample-file.ts'
import type { AreaContext } from '../area.ts'
import { splitContent } from './content-split.ts'
import { invitations } from './records.ts'

const BodyFetch = z.object({ payload: z.object({ messageId: z.guid(), maxBytes: z.int().optional() }) })
const RespondInvite = z.object({ payload: z.object({ messageId: z.guid(), response: z.enum(INVITE_RESPONSES) }) })

interface StoredMail {
  text: string | null
  html: string | null
  attachments: { id: string; filename: string; contentId?: string }[] | null
}

/** A sender could write the marker too, so it is broken in every body before the server adds its own. */
function markInvitation(html: string | null, kind: string | undefined): string | null {
  const unmarked = html?.replace(/^<!--zenqo:invite:/, '<!--') ?? null
  return kind ? `<!--zenqo:invite:${kind}-->${unmarked ?? ''}` : unmarked
}

export function readingRoutes({ database, signedIn, records }: AreaContext): Routes {
  /** The body of a draft, and of a mail sent from one, lies on the mail's own row. */
  async function readMail({ userId, workspaceId }: AccountScope, id: string | null): Promise<StoredMail> {
    const { rows } = await database.read(reader =>
      reader.query<StoredMail>(
        `SELECT coalesce(m.body_text, b.body_text) AS text, coalesce(m.body_html, b.body_html) AS html, m.attachments
         FROM mailbox_messages m LEFT JOIN mail_bodies b ON b.message_id = m.id
         WHERE m.id = $1 AND m.user_id = $2 AND m.workspace_id = $3`,
        [z.guid().safeParse(id).data ?? null, userId, workspaceId],
      ),
    )
    if (!rows[0]) throw new HttpError(404, { ok: false, message: 'There is no such mail.' })
    return rows[0]
  }

  return {
    'POST /api/effects/mail.bodyFetch': signedIn(async ({ request, account }) => {
      const { messageId, maxBytes = Infinity } = (await readBody(request, BodyFetch)).payload
      const { text, html } = await readMail(account, messageId)
      const bodyHtml = markInvitation(html, records(invitations).get(messageId)?.kind)
      const data = { bodyText: text, bodyHtml, contentSplit: splitContent(bodyHtml, text) }
      const isTooLarge = Buffer.byteLength(JSON.stringify(data)) > maxBytes
      return Response.json({ ok: true, data: isTooLarge ? { deferred: true } : data })
    }),

    [`GET ${ATTACHMENTS_PATH}`]: signedIn(async ({ url: { searchParams: query }, account }) => {
      const { attachments } = await readMail(account, query.get('messageId'))
      const found = attachments?.find(
        ({ id, contentId }) =>
          id === query.get('id') || (contentId && normalizeStoredContentId(contentId) === query.get('cid')),
      )
      if (!found) throw new HttpError(404, { ok: false, message: 'There is no such attachment.' })
      const { bytes, mimeType } = sampleFile(found.filename)
      return new Response(new Uint8Array(bytes), { headers: { 'content-type': mimeType } })
    }),

    'POST /api/effects/mail.respondInvite': signedIn(async ({ request, account }) => {
      const { messageId, response } = (await readBody(request, RespondInvite)).payload
      await readMail(account, messageId)
      const invitation = records(invitations).get(messageId)
      if (!invitation) return Response.json({ ok: false, message: 'This mail is not an invitation.' })
      records(invitations).set(messageId, { ...invitation, response })
      return Response.json({ ok: true })
    }),
  }
}
