import { uuid } from '@zenqo/contracts/fields.ts'
import { z } from 'zod'
import { HttpError } from '../../http/responses.ts'
import { defineArea } from '../area.ts'

const MAX_MAIL_IDS = 50

const contactMailQuery = z.object({
  contactId: uuid,
  limit: z.coerce
    .number()
    .int()
    .positive()
    .transform(limit => Math.min(limit, MAX_MAIL_IDS)),
})

const CONTACT_MAIL_SQL = `
  SELECT id FROM mailbox_messages
  WHERE user_id = $1 AND NOT is_deleted AND NOT is_draft AND folder NOT IN ('drafts', 'trash', 'spam')
    AND (from_contact_id = $2 OR id = ANY (ARRAY(SELECT source_id::uuid FROM contact_touches
      WHERE user_id = $1 AND contact_id = $2 AND source_type = 'mailbox_messages' AND direction = 'outbound')))
  ORDER BY COALESCE(received_at, sent_at, created_at) DESC, id DESC LIMIT $3`

/** What a person's rail and page ask beside the mirror. */
export default defineArea(({ signedIn, database }) => ({
  'GET /api/mail/contact-context': signedIn(async ({ url, account }) => {
    const query = contactMailQuery.safeParse(Object.fromEntries(url.searchParams)).data
    if (!query) throw new HttpError(400, { error: 'invalid_request' })
    const { rows } = await database.read(reader =>
      reader.query<{ id: string }>(CONTACT_MAIL_SQL, [account.userId, query.contactId, query.limit + 1]),
    )
    return Response.json({ ids: rows.slice(0, query.limit).map(({ id }) => id), hasMore: rows.length > query.limit })
  }),
}))
