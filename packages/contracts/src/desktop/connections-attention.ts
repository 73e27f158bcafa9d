export type AttentionProvider = 'linkedin' | 'whatsapp' | 'gmail' | 'outlook' | 'notion' | 'slack' | 'granola' | 'mcp'

/** The page's summary of the user's connections, for the menu bar to show while no window is open. */
export interface DesktopAttention {
  userId: string
  /** The page has loaded the connections, and its last refresh did not fail. */
  ready: boolean
  syncing: boolean
  /** ISO 8601 in UTC. */
  lastSyncedAt: string | null
  /** One for each connection that needs the user. */
  issues: { key: string; label: string; provider: AttentionProvider }[]
}
