import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useLease } from '@zenqo/hooks/live-read/use-lease.ts'
import { useMemo } from 'react'

/** A new object whenever the account, the workspace, the lease or its access state changes. */
export function useSecurityKey() {
  const scope = useDashboardScope()
  const { lease } = useLease()
  const access = lease?.db.admission.accessState
  return useMemo(() => ({ scope, lease, access }), [scope, lease, access])
}
