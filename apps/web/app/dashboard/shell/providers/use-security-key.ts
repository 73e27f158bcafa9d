import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useLease } from '@zenqo/hooks/live-read/use-lease.ts'
import { useMemo } from 'react'

/** A new object whenever the account, the workspace or the database changes, and when access to it ends for good. */
export function useSecurityKey() {
  const scope = useDashboardScope()
  const db = useLease().lease?.db
  return useMemo(() => ({ scope, db }), [scope, db])
}
