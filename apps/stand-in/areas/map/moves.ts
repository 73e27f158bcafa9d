import type { Move } from '@zenqo/contracts/map-moves.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { ownedBy } from '../../database/query.ts'
import { places } from '../../sample/world/places.ts'

interface ChangeRow {
  contact_id: string
  old_value: string | null
  new_value: string | null
  moved_at: Date | null
  is_latest: boolean
  /** Where the person's next change leads. */
  next_value: string | null
  latitude: number
  longitude: number
}

/** The changes of place that the feed reports too, newest first and the undated last. */
export const locationChangesSql = (account: AccountScope) => sql<ChangeRow>`
  SELECT p.contact_id, p.old_value, p.new_value, c.latitude::float8, c.longitude::float8,
    CASE WHEN p.metadata -> 'isUndated' = 'true' THEN NULL ELSE p.detected_at END AS moved_at,
    row_number() OVER newest_first = 1 AS is_latest, lag(p.new_value) OVER newest_first AS next_value
  FROM linkedin_profile_changes AS p JOIN contacts AS c ON c.id = p.contact_id
  WHERE ${ownedBy(account, 'c')} AND p.change_type IN ('location', 'location_change')
    AND c.latitude IS NOT NULL AND c.longitude IS NOT NULL
  WINDOW newest_first AS (PARTITION BY p.contact_id ORDER BY p.detected_at DESC, p.id)
  ORDER BY moved_at DESC NULLS LAST, p.id`

const geocode = (label: string | null) => places.find(({ city }) => city === label?.split(',')[0])

/** A person's latest move ends where they are now. Unknown places and repeated arrivals give no move. */
export function toMove(row: ChangeRow): Move | null {
  const from = geocode(row.old_value)
  const to = row.is_latest ? row : geocode(row.new_value)
  if (!from || !to || row.new_value === row.old_value || row.new_value === row.next_value) return null
  return {
    contactId: row.contact_id,
    movedAt: row.moved_at && new Date(row.moved_at).toISOString(),
    fromLat: from.latitude,
    fromLng: from.longitude,
    toLat: to.latitude,
    toLng: to.longitude,
    fromLabel: row.old_value,
    toLabel: row.new_value,
    label: row.new_value,
  }
}
