import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { ServerClock } from '@zenqo/contracts/server-clock.ts'
import { createContext, use } from 'react'

/** Whose data the dashboard shows. */
export interface DashboardScope extends AccountScope {
  serverClock: ServerClock
}

export const DashboardScopeContext = createContext<DashboardScope | null>(null)

/** Null outside the dashboard. */
export const useDashboardScope = () => use(DashboardScopeContext)

export const DashboardEmailContext = createContext<string | null>(null)

/** The signed-in user's own e-mail address, or null. */
export const useDashboardEmail = () => use(DashboardEmailContext)
