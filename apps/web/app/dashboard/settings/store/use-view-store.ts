import { systemTime } from '@zenqo/contracts/time.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { useLifetimeEffect, useViewLifetime } from '@zenqo/hooks/view-lifetime.ts'
import { useState } from 'react'
import type { StoreContext, ViewStore } from './view-store.ts'

/** The settings shell renders nothing without a scope. */
export function useSettingsScope() {
  const scope = useDashboardScope()
  if (!scope) throw new Error('Settings views need a dashboard scope')
  return scope
}

/** Creates a store that lives as long as the view, and follows it also while the view is hidden. */
export function useViewStore<Store extends ViewStore<unknown>>(create: (context: StoreContext) => Store) {
  const scope = useSettingsScope()
  const lifetime = useViewLifetime()
  const [store] = useState(() =>
    create({ scope, lifetime, time: systemTime, call: (path, request) => callServer(path, { ...request, scope }) }),
  )
  const [state, setState] = useState(store.getState)
  useLifetimeEffect(() => store.subscribe(() => setState(store.getState())), [])
  return [state as ReturnType<Store['getState']>, store] as const
}

/** The same, for a store that loads once when the view mounts. */
export function useLoadedViewStore<Store extends ViewStore<unknown> & { load(): unknown }>(
  create: (context: StoreContext) => Store,
) {
  const [state, store] = useViewStore(create)
  useLifetimeEffect(() => void store.load(), [])
  return [state, store] as const
}
