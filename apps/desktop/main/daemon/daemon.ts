import type { WindowAction } from '@zenqo/contracts/desktop/window-action.ts'
import { NativeOauthTicketResponse } from '@zenqo/contracts/onboarding/native-oauth.ts'
import { err, ok } from '@zenqo/contracts/result.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import type { DesktopShell } from '../../platform/desktop-shell.ts'
import type { LinkedInEngine } from '../linkedin/engine.ts'
import type { ConnectHost } from '../linkedin/window/connect-host.ts'
import { createServerCalls } from '../server/server-calls.ts'
import type { ServerTransport } from '../server/transport.ts'
import type { DesktopAttentionStore } from '../shell/attention/attention-store.ts'
import { readStoredDeviceCredential } from '../shell/credential/stored-credential.ts'
import type { Devlog } from '../shell/development-log.ts'
import type { CreateOauthTicket } from '../shell/sign-in/connect-provider.ts'
import type { MacStorage } from '../shell/storage/mac-storage.ts'
import type { SecretsVault } from '../shell/storage/secrets-vault.ts'
import type { Updates } from '../shell/updates/updater.ts'
import { createScheduler } from './scheduler.ts'
import { createSignInRecord } from './sign-in-record/sign-in-record.ts'
import { type Capture, createCapture } from './slots/capture.ts'
import { createStatus, type DaemonStatus } from './status.ts'
import { createDaemonTray } from './tray/tray.ts'

/** The work that goes on without a window, shown in the menu bar. None of its operations throws. */
export interface Daemon extends Omit<Capture, 'jobs' | 'drain'> {
  readonly status: DaemonStatus
  createOauthTicket: CreateOauthTicket
  kickFleet(): Promise<void>
  credentialProvisioned(): Promise<void>
  start(): void
  /** Before quitting. */
  shutdown(): Promise<void>
}

export interface DaemonDeps {
  shell: DesktopShell
  time: Time
  /** The daemon's own. */
  transport: ServerTransport
  engine: LinkedInEngine
  connectHost: ConnectHost
  storage: MacStorage
  vault: SecretsVault
  updates: Updates
  connectionsAttention: DesktopAttentionStore
  devlog: Devlog
  /** Asks the app page to get a new device credential. */
  requestReprovision(): void
  openWindowAction(action: WindowAction): void
  installUpdate(): void
  openMainWindow(route?: string): void
}

const MINUTE_MS = 60_000
const RESYNC_CHECK = 'resync-check'
const ENRICHMENT = 'enrichment'
const FLEET_POLL = 'fleet-poll'
const DEVICE_JOBS = 'device-jobs'
const FIRST_KICKS: [job: string, delayMs: number][] = [
  [RESYNC_CHECK, 5000],
  [FLEET_POLL, 8000],
  [DEVICE_JOBS, 12_000],
]

const FLEET_POLL_PATH = '/api/extension/v1/fleet/poll'
/** After this long the status counts as known, whatever LinkedIn has said by then. */
const BOOT_DEADLINE_MS = 20_000

export function createDaemon(deps: DaemonDeps): Daemon {
  const { shell, time, vault, updates, devlog } = deps
  const { durable } = deps.storage
  const status = createStatus()
  const readToken = () => {
    try {
      return readStoredDeviceCredential(vault)?.deviceToken ?? null
    } catch {
      return null
    }
  }
  const server = createServerCalls(deps.transport, {
    getToken: readToken,
    onTokenRejected(path) {
      if (path === FLEET_POLL_PATH) status.setAccountConnection('rejected')
      if (status.get().state !== 'needs-reconnect') status.setState('idle', 'sign in to zenqo again')
      deps.requestReprovision()
    },
  })
  const signInRecord = createSignInRecord({ server, store: durable, devlog })
  const { jobs, drain, ...capture } = createCapture({ ...deps, server, store: durable, status, signInRecord })

  const scheduler = createScheduler(
    [
      { name: RESYNC_CHECK, intervalMs: 60 * MINUTE_MS, scheduleAfterRun: true, run: jobs.resyncCheck },
      { name: ENRICHMENT, intervalMs: MINUTE_MS, scheduleAfterRun: true, run: jobs.enrichment },
      {
        name: FLEET_POLL,
        intervalMs: MINUTE_MS,
        run(signal) {
          void signInRecord.flush()
          return jobs.fleetPoll(signal)
        },
      },
      { name: DEVICE_JOBS, intervalMs: MINUTE_MS, run: jobs.deviceJobs },
    ],
    { time, onError: (name, error) => devlog(`[daemon] job ${name} error: ${String(error)}`) },
  )
  /** Whatever ends with the daemon. */
  const stops: (() => void)[] = []

  function refreshOnWake() {
    updates.checkNow()
    void scheduler.kick(RESYNC_CHECK)
  }

  function showInMenuBar() {
    return createDaemonTray({
      shell,
      status,
      updates,
      time,
      attention: deps.connectionsAttention,
      signedIn: () => readToken() !== null,
      actions: {
        onSignIn: deps.requestReprovision,
        onQuit: () => shell.process.quit(),
        onOpenApp: deps.openMainWindow,
        onAskQiro: () => deps.openWindowAction({ kind: 'ask-qiro' }),
        onSyncNow: () => void scheduler.kick(RESYNC_CHECK),
        onFeedback: () => deps.openWindowAction({ kind: 'feedback' }),
        onInstallUpdate: deps.installUpdate,
      },
    })
  }

  async function recallLastSync() {
    try {
      const lastSyncAt = Number((await durable.get('connections:last-sync')) || NaN)
      const everConnected = (await durable.get('linkedin:ever-connected')) === '1'
      status.hydrate({ lastSyncAt: Number.isFinite(lastSyncAt) ? lastSyncAt : null, everConnected })
    } catch {
      status.hydrate({})
    }
  }

  return {
    ...capture,
    status,
    async createOauthTicket(provider, connectionId) {
      const body = JSON.stringify({ provider, ...(connectionId && { connectionId }) })
      const answer = await server.callNative('/api/oauth/native/ticket', { method: 'POST', body })
      const ticket = answer.ok ? NativeOauthTicketResponse.safeParse(answer.data).data : undefined
      return ticket ? ok({ authorizeUrl: ticket.authorizeUrl }) : err({ kind: 'ticket-unavailable' })
    },
    kickFleet: () => scheduler.kick(FLEET_POLL),
    credentialProvisioned: () => scheduler.kick(FLEET_POLL),
    async claimJobFromLink(token) {
      await capture.claimJobFromLink(token)
      void scheduler.kick(DEVICE_JOBS)
    },
    start() {
      shell.process.setOpensAtLogin(true)
      stops.push(shell.system.onResume(refreshOnWake), shell.system.onUnlockScreen(refreshOnWake))
      const tray = showInMenuBar()
      stops.push(() => tray.destroy())
      scheduler.start()
      void recallLastSync()
      status.setState('idle', 'checking your LinkedIn session')
      const timers = [
        time.after(BOOT_DEADLINE_MS, () => {
          status.hydrate({})
          status.settleSessionCheck()
        }),
        ...FIRST_KICKS.map(([job, delayMs]) => time.after(delayMs, () => void scheduler.kick(job))),
      ]
      stops.push(() => timers.forEach(timer => timer.cancel()))
      devlog('[daemon] started (tray + scheduler)')
    },
    async shutdown() {
      scheduler.stop()
      for (const stop of stops.splice(0)) stop()
      await drain()
    },
  }
}
