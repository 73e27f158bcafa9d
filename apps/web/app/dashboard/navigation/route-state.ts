import { createContext, use, useLayoutEffect, useMemo } from 'react'
import type { RouteSnapshot, RouteStateOwner, RouteStateRegistry } from './route-state/route-state-registry.ts'
import { useLatest } from './use-latest.ts'

export const RouteStateRegistryContext = createContext<RouteStateRegistry | null>(null)

/**
 * Keeps a piece of a view's state while the user is elsewhere. It comes back with the place in the history that it
 * belongs to, or else as it was last. No two views that are there at once may have the same key.
 */
export function useRouteStateRegistration({ key, ...owner }: RouteStateOwner & { key: string }): void {
  const registry = use(RouteStateRegistryContext)
  const latest = useLatest(owner)
  useLayoutEffect(
    () =>
      registry?.register(key, {
        capture: () => latest.current.capture(),
        restore: value => latest.current.restore(value),
      }),
    [registry, key, latest],
  )
}

/** Forgets what all views remember whenever the value is another one. */
export function useRouteStateScope(scope: unknown): void {
  // Views of the last scope leave during the commit, and must not leave anything behind then.
  use(RouteStateRegistryContext)?.setScope(scope)
}

/** Returns a function that reads what the views on screen remember at that moment. */
export function useRouteStateCapture(): () => RouteSnapshot {
  const registry = use(RouteStateRegistryContext)
  return useMemo(() => () => registry?.capture() ?? {}, [registry])
}
