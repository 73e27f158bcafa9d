import type { LocalDb } from '../engine/local-db.ts'

export type ProviderStatus = 'cold' | 'opening' | 'open' | 'reconnecting' | 'error'

/**
 * What a report on a stuck or empty screen is made from. The parts of the page write into it as they go. All times are
 * milliseconds since 1970.
 */
export interface DoctorRegistry {
  /** Only a build for diagnosis stores it. */
  localDb: LocalDb | null
  /** What the screens were told last. */
  contextValue: { status: ProviderStatus; hasDb: boolean; errorMessage: string | null } | null
  shellProps: { userId: string | null; workspaceId: string | null; debugEnabled: boolean }
  providerMounts: MountRecord[]
  /** The live queries of the screens, by their records' ids. */
  subscriptions: Map<string, SubscriptionRecord>
  bootstrap: { startedAt: number | null; resolvedAt: number | null; error: string | null }
  syncEngine: {
    workspaceId: string | null
    startedAt: number | null
    lastRealtimeStatus: string | null
    lastRealtimeError: string | null
    stoppedAt: number | null
    horizonLagSeconds: number | null
  }
  /** The size of the kept chat transcripts, once it was measured. */
  chatTranscripts?: { entries: number; bytes: number; largestBytes: number; measuredAt: number }
}

/** One life of the local database in this page. */
export interface MountRecord {
  token: string
  mountedAt: number
  unmountedAt: number | null
  lastStatus: ProviderStatus | 'stalled'
  /** When its opening ended, well or not. */
  bootstrapResolvedAt: number | null
  /** It was given up before that. */
  cancelledBeforeResolve: boolean
}

export interface SubscriptionRecord {
  id: string
  key: string
  sql: string
  params: readonly unknown[]
  inferredTable: string | null
  registeredAt: number
  liveOpenedAt: number | null
  lastFireAt: number | null
  lastRowCount: number
  registeredAtStatus: ProviderStatus
  gateOpened: boolean
  unmounted: boolean
}

declare global {
  var __zenqoDoctor: DoctorRegistry | undefined
}

/** The page's one registry. */
export const getRegistry = (): DoctorRegistry =>
  (globalThis.__zenqoDoctor ??= {
    localDb: null,
    contextValue: null,
    shellProps: { userId: null, workspaceId: null, debugEnabled: false },
    providerMounts: [],
    subscriptions: new Map(),
    bootstrap: { startedAt: null, resolvedAt: null, error: null },
    syncEngine: {
      workspaceId: null,
      startedAt: null,
      lastRealtimeStatus: null,
      lastRealtimeError: null,
      stoppedAt: null,
      horizonLagSeconds: null,
    },
  })

/** The first table that a query names, also inside a subquery. */
export const inferTableFromSql = (sql: string): string | null =>
  /\bfrom\s+([a-z_]\w*)/i.exec(sql)?.[1]?.toLowerCase() ?? null
