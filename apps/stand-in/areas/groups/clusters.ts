import type { GroupCluster } from '@zenqo/contracts/group-context.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { ownedBy } from '../../database/query.ts'

/** The bounds of `group.createFromCluster`. */
const MIN_PEOPLE = 8
const MAX_PEOPLE = 10_000
const MAX_CLUSTERS = 5

/** The largest sets of people who share a company or a city, less those that a group is already named after. */
export const findClusters = (account: AccountScope) => sql<GroupCluster>`
  SELECT trait.key, trait.name, count(*)::int AS "memberCount", jsonb_agg(c.id ORDER BY c.id) AS "contactIds"
  FROM contacts AS c, LATERAL (VALUES
    ('company:' || c.current_company_name, 'People at ' || c.current_company_name),
    ('city:' || c.location_city, 'People in ' || c.location_city)
  ) AS trait (key, name)
  WHERE ${ownedBy(account, 'c')} AND NOT c.is_archived AND NOT c.is_self AND trait.key IS NOT NULL
  GROUP BY trait.key, trait.name
  HAVING count(*) BETWEEN ${MIN_PEOPLE} AND ${MAX_PEOPLE}
    AND NOT EXISTS (SELECT FROM contact_lists AS l WHERE ${ownedBy(account, 'l')} AND lower(l.name) = lower(trait.name))
  ORDER BY count(*) DESC, trait.key LIMIT ${MAX_CLUSTERS}`
