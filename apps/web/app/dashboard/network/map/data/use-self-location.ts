/*
 * Reads the coordinates of the contact marked as the user's own, and gives them as numbers or
 * null.
 */
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { isFinitePoint } from './map-point.ts'

/** Where the user's own contact is. */
export function useSelfLocation() {
  const { data, isLoading } = useRows(
    ({ userId, workspaceId }) => sql<{ latitude: string; longitude: string }>`
      SELECT latitude, longitude FROM contacts
      WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND is_self = true
        AND latitude IS NOT NULL AND longitude IS NOT NULL
      LIMIT 1`,
    {
      // A stored NaN passes the SQL null checks, but `isFinitePoint` drops it, and the location is
      // then null.
      transform: rows =>
        rows.map(row => ({ latitude: Number(row.latitude), longitude: Number(row.longitude) })).filter(isFinitePoint),
    },
  )
  return { location: data[0] ?? null, loading: isLoading }
}
