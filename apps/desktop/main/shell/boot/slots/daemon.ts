import type { DaemonStatusSnapshot } from '@zenqo/contracts/desktop/daemon-status.ts'
import type { LinkedInConnectResult } from '@zenqo/contracts/desktop/linkedin-connect.ts'
import type { NativeOauthProvider } from '@zenqo/contracts/onboarding/providers.ts'
import { err, type Result } from '@zenqo/contracts/result.ts'
import type { Stop } from '@zenqo/contracts/time.ts'
import type { WindowAction } from '@zenqo/contracts/desktop/window-action.ts'
import type { MacStorage } from '../../storage/mac-storage.ts'
import type { SecretsVault } from '../../storage/secrets-vault.ts'
import type { DesktopAttentionStore } from './attention.ts'
import type { ConnectHost, LinkedInEngine } from './linkedin.ts'
import type { Updates } from '../../updates/updater.ts'

// Where the background work goes. Without it nothing is captured, and LinkedIn stays unconnected.

export interface Daemon {
  status: {
    get(): DaemonStatusSnapshot
    /** Calls the listener at once, and after every change. */
    subscribe(listener: (status: DaemonStatusSnapshot) => void): Stop
  }
  connectLinkedIn(): Promise<LinkedInConnectResult>
  disconnectLinkedIn(): Promise<void>
  createOauthTicket(
    provider: NativeOauthProvider,
    connectionId?: string,
  ): Promise<Result<{ authorizeUrl: string }, { kind: 'ticket-unavailable' }>>
  onCheckpoint(reason: string): void
  recordChallenge(): Promise<void>
  challengeBlocked(): Promise<boolean>
  recordPacingAnomaly(): void
  kickFleet(): Promise<void>
  credentialProvisioned(): Promise<void>
  claimJobFromLink(token: string): Promise<void>
  start(): void
  shutdown(): Promise<void>
}

const STATUS: DaemonStatusSnapshot = {
  state: 'idle',
  detail: '',
  lastSyncAt: null,
  lastSyncCount: null,
  linkedinSessionReady: 'unknown',
  captureArmed: false,
  hydrated: true,
  everConnected: false,
  sessionCheck: 'settled',
  checkpointReason: null,
  accountConnection: 'ok',
}

const nothing = async () => {}

export const createDaemon: (deps: {
  engine: LinkedInEngine
  connectHost: ConnectHost
  storage: MacStorage
  vault: SecretsVault
  updates: Updates
  connectionsAttention: DesktopAttentionStore
  /** Asks the app page to get a new device credential. */
  requestReprovision(): void
  openWindowAction(action: WindowAction): void
  installUpdate(): void
  openMainWindow(route?: string): void
}) => Daemon = () => ({
  status: {
    get: () => STATUS,
    subscribe(listener) {
      listener(STATUS)
      return () => {}
    },
  },
  connectLinkedIn: async () => err({ kind: 'not-started' }),
  disconnectLinkedIn: nothing,
  createOauthTicket: async () => err({ kind: 'ticket-unavailable' }),
  onCheckpoint() {},
  recordChallenge: nothing,
  challengeBlocked: async () => true,
  recordPacingAnomaly() {},
  kickFleet: nothing,
  credentialProvisioned: nothing,
  claimJobFromLink: nothing,
  start() {},
  shutdown: nothing,
})
