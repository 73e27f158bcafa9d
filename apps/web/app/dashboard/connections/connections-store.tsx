import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { createContext, use, useEffect, useMemo, useSyncExternalStore, type ReactNode } from 'react'
import { useAppStartup } from '../../window/startup-session.tsx'
import { MailReturns } from './mail/mail-returns.ts'
import { connectionsAttention, connectionsNeedAttention } from './store/attention.ts'
import { createConnectionsStore, type ConnectionsStore } from './store/create-store.ts'
import { INITIAL_STATE, type ConnectionsState } from './store/state.ts'

// This file loads before the first screen: keep views out of it.

const StoreContext = createContext<ConnectionsStore | null>(null)
const NO_STORE = { subscribe: () => () => {}, getState: () => INITIAL_STATE }

function useScopedStore(): ConnectionsStore {
  const { userId, workspaceId } = useDashboardScope() ?? {}
  const store = useMemo(
    () => createConnectionsStore(userId && workspaceId ? { userId, workspaceId } : null),
    [userId, workspaceId],
  )
  useLifetimeEffect(() => store.attach(), [store])
  return store
}

/** Shares one store with the whole dashboard, and keeps it fresh once the first screen is there. */
export function ConnectionsAttentionProvider({ children }: { children: ReactNode }) {
  const store = useScopedStore()
  const isReady = useAppStartup()?.ready !== false
  useEffect(() => {
    if (!isReady) return
    store.ensureConnections()
    store.ensureAssistants()
    // On the Mac the tray shows the result, so it is worth polling while no screen does.
    return store.watch({ interval: store.getState().host === 'mac' })
  }, [store, isReady])
  return (
    <StoreContext value={store}>
      {isReady && <MailReturns store={store} />}
      {children}
    </StoreContext>
  )
}

const LocalConnectionsStore = ({ children }: { children: ReactNode }) => (
  <StoreContext value={useScopedStore()}>{children}</StoreContext>
)

/** Gives its children a store of their own where the dashboard provides none. */
export const ConnectionsStoreBoundary = ({ children }: { children: ReactNode }) =>
  use(StoreContext) ? children : <LocalConnectionsStore>{children}</LocalConnectionsStore>

export function useConnectionsStore(): { store: ConnectionsStore | null; state: ConnectionsState } {
  const store = use(StoreContext)
  const { subscribe, getState } = store ?? NO_STORE
  return { store, state: useSyncExternalStore(subscribe, getState) }
}

function useConnectionsAttention() {
  const { state } = useConnectionsStore()
  return useMemo(() => connectionsAttention(state), [state])
}

export function useConnectionsNeedAttention(): boolean {
  const { state } = useConnectionsStore()
  return connectionsNeedAttention(useConnectionsAttention(), state.connections?.linkedin)
}

/** For a screen that shows connections: loads them whenever it is shown, and polls until it is hidden. */
export function useLiveConnections(): void {
  const store = use(StoreContext)
  useEffect(() => {
    void store?.refreshConnections()
    return store?.watch({ interval: true })
  }, [store])
}
