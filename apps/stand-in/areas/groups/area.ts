import type { GroupContext } from '@zenqo/contracts/group-context.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { ownedBy, readRows, writeRows } from '../../database/query.ts'
import { noContent } from '../../http/responses.ts'
import { defineArea } from '../area.ts'
import { runningTurns } from '../chat/turns/runs.ts'
import { findClusters } from './clusters.ts'

export default defineArea(({ signedIn, database, shared }) => ({
  'GET /api/groups/context': signedIn(async ({ account }) => {
    const clusters = await readRows(database, findClusters(account))
    return Response.json({ userId: account.userId, workspaceId: account.workspaceId, clusters } satisfies GroupContext)
  }),

  /** Discards the drafts that stayed empty, or only the one that `groupId` names. */
  'POST /api/groups/drafts': signedIn(async ({ account, url }) => {
    const groupId = url.searchParams.get('groupId')
    const beingFilled = [...shared(runningTurns).values()].flatMap(run => run.request.groupCreation?.groupId ?? [])
    await writeRows(
      database,
      sql`DELETE FROM contact_lists AS l
        WHERE ${ownedBy(account, 'l')} AND l.draft_at IS NOT NULL ${groupId ? sql`AND l.id::text = ${groupId}` : sql``}
          AND l.id::text <> ALL (${beingFilled}::text[])
          AND NOT EXISTS (SELECT FROM contact_list_members WHERE list_id = l.id)`,
    )
    return noContent()
  }),
}))
