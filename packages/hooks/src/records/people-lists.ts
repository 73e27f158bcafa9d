import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { sql, sqlText } from '@zenqo/local-db/schema/sql.ts'
import type { ListQuery } from '../live-read/use-rows.ts'
import { inNetworkSql } from './network.ts'

/** A list of people, whom `from` calls `c`. It is read again after every change of any person, so it selects little. */
const peopleList = (from: ListQuery<Row>['from']): ListQuery<Row> => ({
  from,
  rows: (from, page) => sql`
    SELECT c.id, c.full_name, c.photo_url, c.current_title, c.current_company_name, c.headline, c.last_touch_at ${from}
    ORDER BY c.last_touch_at DESC NULLS LAST, c.full_name, c.id ${page}`,
})

/** Everybody whom the user knows. */
export const NETWORK_PEOPLE = peopleList(
  ({ userId, workspaceId }) => sql`
    FROM contacts AS c
    WHERE c.user_id = ${userId} AND c.workspace_id = ${workspaceId} AND c.is_archived = false AND c.is_self = false
      AND ${sqlText(inNetworkSql('c'))}`,
)
