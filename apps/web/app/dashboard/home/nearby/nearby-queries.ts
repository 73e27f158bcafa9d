import { inNetworkSql } from '@zenqo/hooks/records/network.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { tableKey } from '@zenqo/local-db/replication/table-key.ts'
import { sql, sqlText } from '@zenqo/local-db/schema/sql.ts'
import { NEARBY_RADIUS_KM } from '../../network/nearby-radius.ts'
import { EARTH_RADIUS_KM, nearbyBounds } from './nearby-bounds.ts'
import type { Origin, Place, SelfRow } from './origin.ts'

const locatedPeople = ({ userId, workspaceId }: AccountScope) => sql`
  FROM contacts WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND NOT is_archived
    AND latitude IS NOT NULL AND longitude IS NOT NULL AND ${sqlText(inNetworkSql())}`

export const selfQuery = ({ userId, workspaceId }: AccountScope) => sql<SelfRow>`
  SELECT latitude::float8, longitude::float8, location_city, location_name FROM contacts
  WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND is_self = true LIMIT 1`

/** The coordinates that most of the network's people in that place have. */
export const cityPointQuery = (scope: AccountScope, { name, label }: Place) => sql<Origin>`
  SELECT latitude::float8, longitude::float8 ${locatedPeople(scope)}
    AND (lower(trim(location_name)) = lower(${name}) OR lower(trim(location_city)) = lower(${label}))
  GROUP BY 1, 2 ORDER BY count(*) DESC, 1, 2 LIMIT 1`

/** The box spares most rows the haversine formula. */
export function nearbyCountQuery(scope: AccountScope, { latitude, longitude }: Origin) {
  const { south, north, west, east, wrapped } = nearbyBounds(latitude, longitude, NEARBY_RADIUS_KM)
  return sql<{ count: number }>`
    SELECT count(*)::int AS count ${locatedPeople(scope)}
      AND latitude BETWEEN ${south} AND ${north}
      AND (longitude BETWEEN ${west} AND ${east} OR longitude BETWEEN ${wrapped[0]} AND ${wrapped[1]})
      AND 2 * ${EARTH_RADIUS_KM}::float8 * asin(least(1, sqrt(
        sin(radians(latitude::float8 - ${latitude}) / 2) ^ 2 +
        cos(radians(${latitude})) * cos(radians(latitude::float8)) * sin(radians(longitude::float8 - ${longitude}) / 2) ^ 2
      ))) <= ${NEARBY_RADIUS_KM}`
}

/** Whether the last page of the contacts has arrived. Before that, a count of 0 says nothing. */
export const hasAllContactsQuery = ({ workspaceId }: AccountScope) => sql<{ has_all: boolean }>`
  SELECT EXISTS (
    SELECT FROM _sync_coverage WHERE table_name = ${tableKey(workspaceId, 'contacts')}
      AND starts_with(acquisition, '{"kind":"page"') AND value -> 'complete' = 'true'
  ) AS has_all`
