import { FEED_REFERENCE_PAGE_SIZE, FeedReferenceRequestSchema } from '@zenqo/contracts/feed-references.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { ownedBy, readRows } from '../../database/query.ts'
import { readBody } from '../../http/read-body.ts'
import { defineArea } from '../area.ts'

export default defineArea(({ signedIn, database }) => ({
  'POST /api/feed/references': signedIn(async ({ request, account }) => {
    const { keys, after } = await readBody(request, FeedReferenceRequestSchema)
    const occurrences = keys.flatMap(key => (key.kind === 'occurrence' ? key.value : []))
    const runs = keys.flatMap(key => (key.kind === 'run' ? `${key.contactId.toLowerCase()} ${key.value}` : []))
    const rows = await readRows(
      database,
      sql<{ id: string }>`
        SELECT id FROM feed_events AS fe
        WHERE ${ownedBy(account, 'fe')} ${after ? sql`AND id > ${after}::uuid` : sql``}
          AND (event_data ->> 'occurrenceId' = ANY (${occurrences}::text[])
            OR contact_id || ' ' || (event_data ->> 'enrichmentRunId') = ANY (${runs}::text[]))
        ORDER BY id LIMIT ${FEED_REFERENCE_PAGE_SIZE + 1}`,
    )
    const ids = rows.slice(0, FEED_REFERENCE_PAGE_SIZE).map(({ id }) => id)
    const next = rows.length > ids.length ? ids.at(-1) : null
    return Response.json({ userId: account.userId, workspaceId: account.workspaceId, ids, next })
  }),
}))
