import { inNetworkSql } from './network.ts'

// The first two parameters are always the user and the workspace.

/**
 * People as `contactDisplay` reads them, with what the user's record of their company says. Callers add conditions with
 * AND, on the contact as `c` and the company as `uc`.
 */
export const CONTACT_RECORDS_SQL = `
  SELECT c.*, uc.website AS current_company_website, uc.company_name AS current_company_record_name,
    uc.logo_url AS current_company_logo_url
  FROM contacts AS c
  LEFT JOIN user_companies AS uc
    ON uc.global_company_id = c.current_company_gid AND uc.user_id = c.user_id AND uc.workspace_id = c.workspace_id
  WHERE c.user_id = $1 AND c.workspace_id = $2 AND c.is_archived = false`

/** $3: the contact's id. */
export const CONTACT_RECORD_SQL = `${CONTACT_RECORDS_SQL} AND c.id = $3 LIMIT 1`

/** $3: the company's id; $4: how many. */
export const COMPANY_CONTACT_RECORDS_SQL = `${CONTACT_RECORDS_SQL}
  AND (c.current_company_gid = $3 OR c.other_company_gids @> ARRAY[$3::uuid]) AND c.is_self = false AND ${inNetworkSql('c')}
  ORDER BY c.last_touch_at DESC NULLS LAST, c.full_name, c.id LIMIT $4`

/** $3: the company's id in the catalog. */
export const COMPANY_RECORD_SQL = `
  SELECT * FROM user_companies WHERE user_id = $1 AND workspace_id = $2 AND global_company_id = $3 LIMIT 1`

/** A LIKE pattern for lower-case text that has the value in it. */
export const containsLookup = (value: string): string =>
  `%${value
    .trim()
    .toLowerCase()
    .replace(/[\\%_]/g, '\\$&')}%`
