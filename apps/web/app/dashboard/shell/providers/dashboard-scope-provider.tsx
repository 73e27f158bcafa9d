import { createServerClock } from '@zenqo/contracts/server-clock.ts'
import { DashboardEmailContext, DashboardScopeContext } from '@zenqo/hooks/dashboard-scope.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { useEffect, useMemo, type ReactNode } from 'react'

export interface DashboardScopeProviderProps extends AccountScope {
  userEmail?: string | null | undefined
  children: ReactNode
}

/** Says whose data the dashboard shows, with a clock that knows the server's time or none. */
export function DashboardScopeProvider({ userId, workspaceId, userEmail, children }: DashboardScopeProviderProps) {
  const scope = useMemo(
    () => ({ userId, workspaceId, serverClock: createServerClock({ wallNow: () => Number.NaN }) }),
    [userId, workspaceId],
  )
  const { serverClock } = scope
  // The computer may sleep, or its time may be set, while nobody looks.
  useEffect(() => {
    const controller = new AbortController()
    const { signal } = controller
    document.addEventListener('visibilitychange', () => document.hidden && serverClock.reset(), { signal })
    window.addEventListener('blur', () => serverClock.reset(), { signal })
    return () => {
      controller.abort()
      serverClock.reset()
    }
  }, [serverClock])
  return (
    <DashboardScopeContext value={scope}>
      <DashboardEmailContext value={userEmail ?? null}>{children}</DashboardEmailContext>
    </DashboardScopeContext>
  )
}
