import type { MacStorage } from '../../storage/mac-storage.ts'
import type { CreateGuardedWindow } from '../../window/guarded-windows.ts'

// Where the LinkedIn engine goes. Without it there is no LinkedIn window, and nobody reads LinkedIn.

export interface ConnectHost {
  /** Resolves once the hidden window shows a page of LinkedIn. */
  ensureFeedLoaded(): Promise<void>
}

export const createConnectHost: (deps: {
  createGuardedWindow: CreateGuardedWindow
  osVersion: string
}) => ConnectHost = () => ({ ensureFeedLoaded: async () => {} })

export interface LinkedInEngine {
  client: unknown
  /** Its requests give way to the agent's tools; those of `localToolHttp` are the tools' own. */
  http: unknown
  localToolHttp: unknown
  session: unknown
  readiness: unknown
  runWithForegroundProviderLease: unknown
}

export const composeEngine: (deps: {
  connectHost: ConnectHost
  storage: MacStorage
  onReauth(reason: string): void
  onCheckpoint(url: string): void
  onPacingAnomaly(): void
  recordChallenge(): Promise<void>
  challengeBlocked(): Promise<boolean>
}) => LinkedInEngine = () => ({
  client: null,
  http: null,
  localToolHttp: null,
  session: null,
  readiness: null,
  runWithForegroundProviderLease: null,
})
