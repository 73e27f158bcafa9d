import { decodeIdentityText } from '@zenqo/contracts/identity-text.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { inNetworkSql } from '@zenqo/hooks/records/network.ts'
import { useIdentityDirectory } from '@zenqo/hooks/records/use-identity-directory.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { columnsOf, type SelectedRow, sql, sqlText } from '@zenqo/local-db/schema/sql.ts'
import { contacts } from '@zenqo/local-db/schema/tables/people/contacts.ts'
import { parseDbTimestamp } from '@zenqo/ui/time/parse-db-timestamp.ts'
import { compareClosestFirst, isFinitePoint, type MapPoint } from './map-point.ts'

const COLUMNS = columnsOf(
  contacts,
  [
    'id',
    'full_name',
    'photo_url',
    'latitude',
    'longitude',
    'location_city',
    'location_country',
    'location_name',
    'current_title',
    'current_company_name',
    'last_touch_at',
    'created_at',
  ],
  'c',
)
type ContactRow = SelectedRow<typeof COLUMNS>

const locatedContactsSql = ({ userId, workspaceId }: AccountScope) => sql<ContactRow>`
  SELECT ${COLUMNS} FROM contacts AS c
  WHERE c.user_id = ${userId} AND c.workspace_id = ${workspaceId} AND c.is_archived = false AND c.is_self = false
    AND c.latitude IS NOT NULL AND c.longitude IS NOT NULL AND ${sqlText(inNetworkSql('c'))}`

const toMapPoint = (row: ContactRow): MapPoint =>
  decodeIdentityText({
    id: row.id,
    fullName: row.full_name ?? '',
    photoUrl: row.photo_url,
    latitude: Number(row.latitude),
    longitude: Number(row.longitude),
    locationCity: row.location_city,
    locationCountry: row.location_country,
    locationName: row.location_name,
    currentTitle: row.current_title,
    currentCompanyName: row.current_company_name,
    lastTouchAt: parseDbTimestamp(row.last_touch_at),
    createdAt: parseDbTimestamp(row.created_at),
  })

/** The people of the network who have coordinates, closest first. */
export function useMapContacts() {
  const directory = useIdentityDirectory('contacts')
  const { data, isLoading, error } = useRows(locatedContactsSql, {
    transform: rows => rows.map(toMapPoint).filter(isFinitePoint).sort(compareClosestFirst),
  })
  return {
    items: data,
    isLoading: isLoading || (data.length === 0 && directory.loading),
    error: error ?? directory.error,
  }
}
