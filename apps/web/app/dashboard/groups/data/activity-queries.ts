import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { FEED_OCCURRED_AT_SQL, feedEligibilityCtes } from '@zenqo/local-db/feed/feed-queries.ts'
import { sql, sqlText } from '@zenqo/local-db/schema/sql.ts'
import { FEED_CONTACT_JOIN, FEED_EVENT_COLUMNS, type FeedEventRow } from '../../feed/feed-event-row.ts'

const MAX_PAGE_SIZE = 120

export interface ActivityPage {
  items: FeedEventRow[]
  total: number
}

/** One page of the feed events of a group's people: pinned first, then newest. `now` is ISO text. */
export const listGroupActivity = (
  listId: string,
  limit: number,
  now: string,
  { userId, workspaceId }: AccountScope,
  offset = 0,
) => sql<ActivityPage>`
  WITH clock AS (SELECT ${now}::timestamptz AS at), ${sqlText(feedEligibilityCtes('(SELECT at FROM clock)'))},
  matching AS MATERIALIZED (
    SELECT fe.id, fe.is_pinned, ${sqlText(FEED_OCCURRED_AT_SQL)} AS occurred_at,
      CASE WHEN fe.event_data ->> 'changeKind' = 'role_added' THEN 0 ELSE 1 END AS role_order
    FROM ranked_feed AS fe ${FEED_CONTACT_JOIN}
    WHERE fe.occurrence_rank = 1 AND fe.user_id = ${userId} AND fe.workspace_id = ${workspaceId}
      AND c.is_archived IS NOT TRUE AND fe.contact_id IN (
        SELECT contact_id FROM contact_list_members
        WHERE list_id = ${listId} AND member_type = 'contact' AND user_id = ${userId} AND workspace_id = ${workspaceId}
      )
  ), page_keys AS (
    SELECT id, occurred_at, row_number() OVER (ORDER BY is_pinned DESC, occurred_at DESC, role_order, id DESC) AS place
    FROM matching ORDER BY place
    LIMIT ${Math.min(MAX_PAGE_SIZE, Math.max(1, Math.trunc(limit)))} OFFSET ${Math.max(0, Math.trunc(offset))}
  ), page AS (
    SELECT ${FEED_EVENT_COLUMNS}, page_keys.occurred_at, page_keys.place
    FROM page_keys JOIN feed_events AS fe ON fe.id = page_keys.id ${FEED_CONTACT_JOIN}
  )
  SELECT (SELECT COALESCE(jsonb_agg(page ORDER BY place), '[]') FROM page) AS items,
    (SELECT count(*)::int FROM matching) AS total`
