import type { SettingsConnections } from '@zenqo/contracts/settings/connections.ts'
import type { ReactNode } from 'react'

// Where the user's connections go. Without them none is known, and none needs attention.

export const ConnectionsAttentionProvider = ({ children }: { children: ReactNode }) => children

export interface ConnectionsStore {
  /** Null until they were read once. */
  connections: SettingsConnections | null
  refreshConnections(): Promise<unknown>
}

/** Null outside the provider. */
export const useConnectionsStore = (): ConnectionsStore | null => null

export const useConnectionsNeedAttention = (): boolean => false
