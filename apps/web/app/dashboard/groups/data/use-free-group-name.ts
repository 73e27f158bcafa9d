import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { findFreeGroupName } from '@zenqo/local-db/outbox/groups/free-name.ts'

/**
 * Returns a function that finds a free name, or null when the names can't be read. The server answers a new group with
 * a taken name with the group that bears it, and queued operations follow: an undo or a cancel would then empty or
 * delete that group.
 */
export function useFreeGroupName(): (wanted: string) => Promise<string | null> {
  const { db } = useLocalDb()
  const scope = useDashboardScope()
  return async wanted => (db && scope ? findFreeGroupName(db, scope.userId, wanted).catch(() => null) : null)
}
