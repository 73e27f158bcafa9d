import { inNetworkSql } from './network.ts'

/**
 * The queries of a list of people, whom `from` calls `c`. A list is read again after every change of any person, so it
 * reads no more than its rows show. The two parameters after the `paramCount` of `from` are how many, and from which on.
 */
export const peopleListSql = (from: string, paramCount: number) => ({
  sql: `
    SELECT c.id, c.full_name, c.photo_url, c.current_title, c.current_company_name, c.headline, c.last_touch_at ${from}
    ORDER BY c.last_touch_at DESC NULLS LAST, c.full_name, c.id LIMIT $${paramCount + 1} OFFSET $${paramCount + 2}`,
  totalSql: `SELECT count(*)::int AS total ${from}`,
})

/** Everybody whom the user knows. $1 is the user, $2 the workspace. */
export const NETWORK_PEOPLE = peopleListSql(
  `FROM contacts AS c
   WHERE c.user_id = $1 AND c.workspace_id = $2 AND c.is_archived = false AND c.is_self = false AND ${inNetworkSql('c')}`,
  2,
)
