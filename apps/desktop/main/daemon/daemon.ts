import type { LinkedInConnectResult } from '@zenqo/contracts/desktop/linkedin-connect.ts'
import type { WindowAction } from '@zenqo/contracts/desktop/window-action.ts'
import { errorMessage } from '@zenqo/contracts/error-message.ts'
import { DAY_MS, type Stop, type Time } from '@zenqo/contracts/time.ts'
import type { DesktopShell } from '../../platform/desktop-shell.ts'
import { ENRICHMENT_IDLE_RECHECK_MS } from '../linkedin/enrichment/run-result.ts'
import { createPacingClock } from '../linkedin/pacing/clock.ts'
import { createDaemonBudgetLanes } from '../linkedin/pacing/lanes.ts'
import type { ServerTransport } from '../server/transport.ts'
import type { DesktopAttentionStore } from '../shell/attention/attention-store.ts'
import type { Devlog } from '../shell/development-log.ts'
import type { CreateOauthTicket } from '../shell/sign-in/connect-provider.ts'
import type { MacStorage } from '../shell/storage/mac-storage.ts'
import type { SecretsVault } from '../shell/storage/secrets-vault.ts'
import type { Updates } from '../shell/updates/updater.ts'
import { createDeviceAccount } from './account.ts'
import { createCapture } from './capture.ts'
import type { ConnectionDeps } from './connect/connection.ts'
import { type DaemonContext, DEVICE_JOBS, ENRICHMENT, FLEET_POLL, RESYNC_CHECK } from './context.ts'
import { openIdentityPace } from './enrichment/stored-state.ts'
import { FLEET_POLL_PATH } from './fleet/fleet-poll.ts'
import { requestOauthTicket } from './oauth-ticket.ts'
import { createLinkedInMember } from './linkedin-member.ts'
import { recallStatus } from './recall-status.ts'
import { createScheduler } from './scheduler.ts'
import { createDeviceJobs } from './device-jobs/device-jobs.ts'
import { createStatus, type DaemonStatus } from './status.ts'
import { INTEGRATIONS } from './tray/tray-menu.ts'
import { createDaemonTray } from './tray/tray.ts'

/** The work that goes on without a window, shown in the menu bar. */
export interface Daemon {
  readonly status: DaemonStatus
  connectLinkedIn(): Promise<LinkedInConnectResult>
  disconnectLinkedIn(): Promise<void>
  onCheckpoint(reason: string): void
  recordChallenge(): Promise<void>
  /** Whether a challenge has paused all background reads of LinkedIn. */
  challengeBlocked(): Promise<boolean>
  recordPacingAnomaly(): void
  createOauthTicket: CreateOauthTicket
  refreshNow(): Promise<void>
  kickFleet(): Promise<void>
  /** Ends what goes on for a user whom another one is about to replace. */
  leaveUser(): void
  credentialProvisioned(): Promise<void>
  claimJobFromLink(token: string): Promise<void>
  start(): void
  /** Also silences the work that is under way. */
  stop(): void
  /** Before quitting: tells the server that this device no longer captures. */
  shutdown(): Promise<void>
}

export interface DaemonDeps {
  shell: DesktopShell
  time: Time
  /** The daemon's own. */
  transport: ServerTransport
  engine: DaemonContext['engine']
  connectHost: ConnectionDeps['connectHost']
  storage: Pick<MacStorage, 'durable'>
  vault: SecretsVault
  updates: Updates
  connectionsAttention: DesktopAttentionStore
  devlog: Devlog
  /** Brings the main window forward and asks its page to get a new device credential. */
  requestReprovision(): void
  /** Asks again, but only a page that is there. */
  repeatReprovisionRequest(): void
  openWindowAction(action: WindowAction): void
  installUpdate(): void
  openMainWindow(route?: string): void
}

const MINUTE_MS = 60_000
const FIRST_KICKS: [job: string, delayMs: number][] = [
  [RESYNC_CHECK, 5000],
  [FLEET_POLL, 8000],
  [DEVICE_JOBS, 12_000],
]
/** After this long the status counts as known, whatever LinkedIn has said by then. */
const BOOT_DEADLINE_MS = 20_000
/** Refusals of the credential that follow each other within this time count as ongoing. */
const REFUSAL_TTL_MS = 30 * MINUTE_MS
/** For this long a page that was asked for a new credential opens no second sign-in. */
const SIGN_IN_TTL_MS = 10 * MINUTE_MS

export function createDaemon(deps: DaemonDeps): Daemon {
  const { shell, time, transport, engine, updates, devlog } = deps
  const store = deps.storage.durable
  const status = createStatus()
  const clock = createPacingClock(time)
  const lanes = createDaemonBudgetLanes(store, clock)
  const account = createDeviceAccount({ vault: deps.vault, store, transport, clock, devlog, onTokenRejected })
  const scheduler = createScheduler(
    [
      { name: RESYNC_CHECK, intervalMs: 60 * MINUTE_MS, scheduleAfterRun: true, run: signal => resync.run(signal) },
      {
        name: ENRICHMENT,
        intervalMs: ENRICHMENT_IDLE_RECHECK_MS,
        scheduleAfterRun: true,
        run: signal => enrichment.run(signal),
      },
      { name: FLEET_POLL, intervalMs: MINUTE_MS, run: signal => fleetPoll.run(signal) },
      { name: DEVICE_JOBS, intervalMs: MINUTE_MS, run: runDeviceJobs },
    ],
    {
      time,
      onError: (name, error) => devlog(`[daemon] job ${name} error: ${errorMessage(error)}`),
      onComplete(name) {
        if (name === RESYNC_CHECK) resync.onRunComplete()
        if (name === DEVICE_JOBS) deviceJobs.onRunComplete()
      },
    },
  )
  const context: DaemonContext = {
    time,
    clock,
    devlog,
    store,
    status,
    scheduler,
    transport,
    account,
    engine,
    lanes,
    member: createLinkedInMember({ engine, status, time }),
    identityPace: openIdentityPace({ store, time }),
  }
  const deviceJobs = createDeviceJobs(context)
  const { connection, readiness, reporter, receipts, resync, enrichment, fleetPoll } = createCapture(context, {
    connectHost: deps.connectHost,
    engineVersion: shell.process.version,
    releaseDeviceJobs: () => deviceJobs.releaseAll(),
  })
  /** Whatever ends with the daemon. */
  const stops: Stop[] = []
  let lastRefusal = { token: '', at: -Infinity, askedAt: 0 }
  /** While refusals go on, another sign-in is requested only after this long. */
  let silenceMs = REFUSAL_TTL_MS

  function onTokenRejected(path: string, token: string) {
    if (path === FLEET_POLL_PATH) fleetPoll.noteRefusal()
    if (status.get().state !== 'needs-reconnect') status.setState('idle', 'sign in to zenqo again')
    const now = time.monotonic()
    const isOngoing = now - lastRefusal.at < REFUSAL_TTL_MS
    lastRefusal.at = now
    const askedMsAgo = now - lastRefusal.askedAt
    // The page may not have been open for the first request. If it was, it opens no second sign-in so soon.
    if (isOngoing && token === lastRefusal.token && askedMsAgo < SIGN_IN_TTL_MS) return deps.repeatReprovisionRequest()
    // While the user is away, or a route refuses every credential, the browser would otherwise open without end.
    if (isOngoing && askedMsAgo < silenceMs) return
    silenceMs = isOngoing ? Math.min(silenceMs * 2, DAY_MS) : REFUSAL_TTL_MS
    lastRefusal = { token, at: now, askedAt: now }
    // Refusals repeat every minute, and the window must not take the focus each time.
    if (isOngoing) deps.repeatReprovisionRequest()
    else deps.requestReprovision()
  }

  async function runDeviceJobs() {
    await account.restored
    if (account.isDisconnected() || !(await account.hasSyncAccess())) return
    if (status.get().linkedinSessionReady === 'ready') await deviceJobs.run()
  }

  const refreshNow = () => scheduler.kick(RESYNC_CHECK)

  function refreshOnWake() {
    readiness.recordWake()
    updates.checkNow()
    // A sweep that waits for its retry would otherwise start at each unlock of the screen.
    if (!resync.retryInMs()) void refreshNow()
  }

  function showInMenuBar(): Stop {
    const tray = createDaemonTray({
      shell,
      status,
      updates,
      time,
      attention: deps.connectionsAttention,
      signedIn: () => account.token() !== null,
      actions: {
        onSignIn: deps.requestReprovision,
        onQuit: () => shell.process.quit(),
        onOpenApp: deps.openMainWindow,
        onAskQiro: () => deps.openWindowAction({ kind: 'ask-qiro' }),
        onSyncNow() {
          void resync.force()
          // Without a session nothing syncs, and the click would seem to do nothing.
          if (status.get().linkedinSessionReady === 'not-ready') deps.openMainWindow(INTEGRATIONS)
        },
        onFeedback: () => deps.openWindowAction({ kind: 'feedback' }),
        onInstallUpdate: deps.installUpdate,
      },
    })
    return () => tray.destroy()
  }

  function start() {
    shell.process.setOpensAtLogin(true)
    stops.push(shell.system.onResume(refreshOnWake), shell.system.onUnlockScreen(refreshOnWake), showInMenuBar())
    scheduler.start()
    stops.push(scheduler.stop, reporter.start())
    void recallStatus(store, status)
    status.setState('idle', 'checking your LinkedIn session')
    const bootDeadline = time.after(BOOT_DEADLINE_MS, () => {
      status.hydrate({})
      status.settleSessionCheck()
    })
    const firstKicks = FIRST_KICKS.map(([job, delayMs]) => time.after(delayMs, () => void scheduler.kick(job)))
    deviceJobs.start()
    stops.push(bootDeadline.cancel, ...firstKicks.map(({ cancel }) => cancel), () => deviceJobs.stop())
    devlog('[daemon] started (tray + scheduler)')
  }

  function halt() {
    for (const stop of stops.splice(0)) stop()
  }

  return {
    status,
    start,
    refreshNow,
    connectLinkedIn: connection.connect,
    disconnectLinkedIn: connection.disconnect,
    onCheckpoint: readiness.raiseCheckpoint,
    recordChallenge() {
      readiness.raiseCheckpoint('voyager-999')
      return lanes.automation.recordChallenge()
    },
    challengeBlocked: lanes.automation.challengeBlocked,
    recordPacingAnomaly: () => void lanes.automation.recordAnomaly(),
    createOauthTicket: (provider, connectionId) => requestOauthTicket(account.server(), provider, connectionId),
    kickFleet: () => scheduler.kick(FLEET_POLL),
    leaveUser() {
      account.retireCredential()
      resync.cancelRequests()
      status.forgetUser()
    },
    credentialProvisioned() {
      fleetPoll.noteNewCredential()
      return scheduler.kick(FLEET_POLL)
    },
    async claimJobFromLink(token) {
      await deviceJobs.claimFromLink(token)
      void scheduler.kick(DEVICE_JOBS)
    },
    stop() {
      account.callOffWork()
      halt()
    },
    shutdown() {
      halt()
      return receipts.drainForQuit()
    },
  }
}
