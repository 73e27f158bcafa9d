/*
 * Gives the shell one object for background work: a status, a menu bar tray, and a set of
 * operations that answer at once without touching LinkedIn. Starting fills the status first and
 * then builds the tray on it, so the tray begins from a settled, idle state. From then on the
 * tray's menu actions lead back out through the injected callbacks, and shutting down destroys the
 * tray. The status and the tray handle live in the closure of the factory.
 */
import type { LinkedInConnectResult } from '@zenqo/contracts/desktop/linkedin-connect.ts'
import type { NativeOauthProvider } from '@zenqo/contracts/onboarding/providers.ts'
import { err, type Result } from '@zenqo/contracts/result.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import type { WindowAction } from '@zenqo/contracts/desktop/window-action.ts'
import type { DesktopShell } from '../../../../platform/desktop-shell.ts'
import { createStatus, type DaemonStatus } from '../../../daemon/status.ts'
import { createDaemonTray } from '../../../daemon/tray/tray.ts'
import { inspectStoredDeviceCredential } from '../../credential/stored-credential.ts'
import type { MacStorage } from '../../storage/mac-storage.ts'
import type { SecretsVault } from '../../storage/secrets-vault.ts'
import type { DesktopAttentionStore } from './attention.ts'
import type { ConnectHost, LinkedInEngine } from './linkedin.ts'
import type { Updates } from '../../updates/updater.ts'

// Where the background work goes. So far it shows in the menu bar; nothing is captured, and LinkedIn stays unconnected.

export interface Daemon {
  status: DaemonStatus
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

const nothing = async () => {}

export interface DaemonDeps {
  shell: DesktopShell
  time: Time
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
}

export function createDaemon(deps: DaemonDeps): Daemon {
  const status = createStatus()
  // Stays null until `start` has run, which lets `shutdown` be called on a daemon that never
  // started.
  let tray: { destroy(): void } | null = null
  return {
    status,
    // Resolves with an error value instead of rejecting, so callers must look at the result; a
    // `catch` would not notice it.
    connectLinkedIn: async () => err({ kind: 'not-started' }),
    disconnectLinkedIn: nothing,
    createOauthTicket: async () => err({ kind: 'ticket-unavailable' }),
    onCheckpoint() {},
    recordChallenge: nothing,
    // Answers true on every call, so a caller that asks first treats LinkedIn work as blocked.
    challengeBlocked: async () => true,
    recordPacingAnomaly() {},
    kickFleet: nothing,
    credentialProvisioned: nothing,
    claimJobFromLink: nothing,
    // Call it once: `tray` holds a single handle, and `shutdown` destroys only the one stored
    // last.
    start() {
      status.hydrate({})
      status.settleSessionCheck()
      status.setState('idle')
      tray = createDaemonTray({
        ...deps,
        status,
        attention: deps.connectionsAttention,
        // Looks into the vault on each call, so a credential stored or removed later shows without
        // a restart. Every kind other than 'present' counts as signed out.
        signedIn: () => inspectStoredDeviceCredential(deps.vault).kind === 'present',
        actions: {
          onSignIn: deps.requestReprovision,
          onQuit: () => deps.shell.process.quit(),
          onOpenApp: deps.openMainWindow,
          onAskQiro: () => deps.openWindowAction({ kind: 'ask-qiro' }),
          onSyncNow() {},
          onFeedback: () => deps.openWindowAction({ kind: 'feedback' }),
          onInstallUpdate: deps.installUpdate,
        },
      })
    },
    async shutdown() {
      tray?.destroy()
    },
  }
}
