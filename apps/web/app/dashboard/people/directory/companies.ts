import { decodeIdentityText } from '@zenqo/contracts/identity-text.ts'
import { inNetworkSql, outsideNetworkSql } from '@zenqo/hooks/records/network.ts'
import { bool, num, parseList, str, ts } from '@zenqo/local-db/display/read-fields.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { sql, sqlText } from '@zenqo/local-db/schema/sql.ts'
import type { Directory } from './use-directory-window.ts'

/** The live people of the company `uc` who meet a rule. */
const companyPeopleSql = (rule: string) => sql`
  FROM contacts AS c
  WHERE c.current_company_gid = uc.global_company_id AND c.user_id = uc.user_id AND c.workspace_id = uc.workspace_id
    AND c.is_archived = false AND c.is_self = false AND ${sqlText(rule)}`

const KNOWN_PEOPLE = companyPeopleSql(inNetworkSql('c'))

/**
 * Hides a company that is known only through people outside the network, unless it is watched. Those people are few, so
 * they are asked for first. LIMIT has the others looked up by company, where EXISTS would read all contacts once more.
 */
const COMPANY_SHOWN_SQL = sql`(uc.is_watchlisted OR NOT EXISTS (SELECT ${companyPeopleSql(outsideNetworkSql('c'))})
  OR (SELECT true ${KNOWN_PEOPLE} LIMIT 1))`

const ORDER = sql`ORDER BY uc.is_watchlisted DESC, uc.contact_count DESC, uc.company_name NULLS LAST, uc.id`

export type DirectoryCompany = ReturnType<typeof toCompany>

const toCompany = (row: Row) =>
  decodeIdentityText({
    id: String(row['id']),
    globalCompanyId: String(row['global_company_id']),
    name: str(row, 'company_name') ?? '',
    logoUrl: str(row, 'logo_url'),
    industry: str(row, 'industry'),
    contactCount: num(row, 'live_contact_count') ?? 0,
    alumniCount: num(row, 'alumni_count') ?? 0,
    isWatchlisted: bool(row, 'is_watchlisted'),
    website: str(row, 'website'),
    /** The three touched last. */
    people: parseList(row['people']) as { id: string; name: string; src: string | null }[],
    lastSignalAt: ts(row, 'last_signal_at'),
  })

export const COMPANY_DIRECTORY: Directory<DirectoryCompany> = {
  table: 'user_companies',
  toItem: toCompany,
  query: {
    from: ({ userId, workspaceId }) => sql`
      FROM user_companies AS uc WHERE uc.user_id = ${userId} AND uc.workspace_id = ${workspaceId} AND ${COMPANY_SHOWN_SQL}`,
    // The window is cut first, so that only its companies' people are counted.
    rows: (from, page) => sql`
      WITH listed AS MATERIALIZED (SELECT uc.* ${from} ${ORDER} ${page})
      SELECT uc.*, (SELECT count(*)::int ${KNOWN_PEOPLE}) AS live_contact_count,
        to_jsonb(ARRAY(
          SELECT jsonb_build_object('id', c.id, 'name', c.full_name, 'src', c.photo_url) ${KNOWN_PEOPLE}
          ORDER BY c.last_touch_at DESC NULLS LAST, c.full_name, c.id LIMIT 3)) AS people
      FROM listed AS uc ${ORDER}`,
  },
}
