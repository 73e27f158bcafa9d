import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useCallback } from 'react'
import { useLatest } from '../../navigation/use-latest.ts'

/** Whether the account under which some work began is still the one on screen. */
export type IsCurrent = () => boolean

/** Call it above the component that is keyed by `scopeKey`: an unmounted component never sees the new scope. */
export function useScopeGuard(): { scopeKey: string | null; isCurrent: IsCurrent } {
  const scope = useDashboardScope()
  const scopeKey = scope && `${scope.userId} ${scope.workspaceId}`
  const latest = useLatest(scopeKey)
  return { scopeKey, isCurrent: useCallback(() => latest.current === scopeKey, [latest, scopeKey]) }
}
