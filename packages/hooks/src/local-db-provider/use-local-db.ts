import type { ProviderConnection } from '@zenqo/local-db/display/provider-connection.ts'
import { COLD, type LocalDbValue } from '@zenqo/local-db/window/local-db-value.ts'
import type { WindowMirror } from '@zenqo/local-db/window/window-mirror.ts'
import { createContext, use, useMemo, useSyncExternalStore } from 'react'

type Mirror = Omit<WindowMirror, 'close'>

const NO_CONNECTIONS: readonly ProviderConnection[] = []
export const NO_MIRROR: Mirror = {
  getValue: () => COLD,
  getConnections: () => NO_CONNECTIONS,
  subscribe: () => () => {},
}

export const MirrorContext = createContext(NO_MIRROR)

/** The local database, and how this window stands with it. */
export function useLocalDb(): LocalDbValue {
  const { subscribe, getValue } = use(MirrorContext)
  return useSyncExternalStore(subscribe, getValue)
}

/** The user's connected mail accounts. The list stays the same as long as nothing in it changes. */
export function useMailConnectionsForProjection(): readonly ProviderConnection[] {
  const { subscribe, getConnections } = use(MirrorContext)
  const connections = useSyncExternalStore(subscribe, getConnections)
  return useMemo(() => connections.filter(({ hasMail }) => hasMail), [connections])
}
