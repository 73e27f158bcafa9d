import type { DaemonState, LinkedInReadiness } from '@zenqo/contracts/desktop/daemon-status.ts'
import type { LinkedInConnectResult } from '@zenqo/contracts/desktop/linkedin-connect.ts'
import { errorMessage } from '@zenqo/contracts/error-message.ts'
import { err } from '@zenqo/contracts/result.ts'
import { isCheckpointUrl } from '../../linkedin/window/api-port.ts'
import type { ConnectHost } from '../../linkedin/window/connect-host.ts'
import type { DaemonContext } from '../context.ts'
import { NOT_CONNECTED_DETAIL, type ReadinessMonitor } from '../readiness/monitor.ts'
import type { Resync } from '../resync/resync.ts'
import type { SignInRecord } from '../sign-in-record/sign-in-record.ts'
import { runLinkedInConnect } from './connect-run.ts'

const SIGN_IN_DETAIL = 'sign in to LinkedIn'
const ARM_REFUSALS = ['not-provisioned', 'credential-store-unavailable', 'not-started']

/** Connecting and disconnecting LinkedIn. A call while the same operation is under way joins it. */
export interface LinkedInConnection {
  connect(): Promise<LinkedInConnectResult>
  /** Rejects when the session or the marker could not be written; the next call then does all of it again. */
  disconnect(): Promise<void>
  isConnecting(): boolean
  /** Completes a connect that gave up before LinkedIn accepted the session. */
  onSessionLive(): void
  /** Counts the connects that the user has asked for. */
  intentGeneration(): number
}

export interface ConnectionDeps {
  connectHost: ConnectHost
  readiness: ReadinessMonitor
  resync: Pick<Resync, 'arm' | 'cancelRequests'>
  signInRecord: SignInRecord
  releaseDeviceJobs(): Promise<void>
}

export function createLinkedInConnection(context: DaemonContext, deps: ConnectionDeps): LinkedInConnection {
  const { account, status, scheduler, engine, devlog } = context
  const { connectHost, readiness, resync, signInRecord } = deps
  let connecting: Promise<LinkedInConnectResult> | null = null
  /** The connect that a disconnect overtook. It ends at its next look at the window. */
  let overtaken: Promise<unknown> | null = null
  let disconnecting: Promise<void> | null = null
  let intentGeneration = 0
  let isDisconnectComplete = false
  let hasGivenUp = false

  async function onSignedIn() {
    await connectHost.session
      .flushCookies()
      .catch(error => devlog(`[connect] cookies not written: ${errorMessage(error)}`))
    // The user has just passed whatever LinkedIn put in the way, which this run's own probes may have met.
    await context.lanes.automation.clearChallenge()
    await engine.throttlePause.endDenial()
    status.setCheckpoint(null)
    if (status.get().state === 'needs-reconnect') status.setState('connecting', SIGN_IN_DETAIL)
    await signInRecord.record()
  }

  async function run(former: Promise<unknown> | null) {
    await account.restored
    // Its own caller learns of a disconnect that failed.
    await disconnecting?.catch(() => {})
    await former
    if (account.isDisconnected()) {
      account.setDisconnected(false)
      await account.saveDisconnected()
    }
    scheduler.start()
    status.setState('connecting', SIGN_IN_DETAIL)
    return runLinkedInConnect({
      credentials: engine.readiness.credentials,
      async probeReadiness() {
        const verdict = await engine.readiness.probe({ despiteChallenge: true })
        // A disconnect during the probe has wiped the session that it proved.
        return account.isDisconnected() ? 'not-ready' : verdict
      },
      isRateLimited: engine.throttlePause.isRateLimited,
      onReadiness: readiness.recordVerdict,
      showHost: connectHost.showForReauth,
      hideHost: connectHost.hide,
      isHostOpen: () => connectHost.isVisible() || connectHost.isMinimized(),
      isPastCheckpoint: () => connectHost.isOnLinkedIn() && !isCheckpointUrl(connectHost.webContents().url),
      onSignedIn,
      armSweep: resync.arm,
      sleep: context.clock.sleep,
      log: devlog,
    })
  }

  async function connect(): Promise<LinkedInConnectResult> {
    intentGeneration++
    hasGivenUp = false
    const result = await run(overtaken).catch(error => void devlog(`[connect] run failed: ${errorMessage(error)}`))
    hasGivenUp = !result?.ok && !account.isDisconnected()
    const { state, linkedinSessionReady } = status.get()
    if (state === 'connecting') status.setState(...stateAfterConnect(result, linkedinSessionReady))
    return result ?? err({ kind: 'unverified' })
  }

  async function disconnect() {
    await account.restored
    if (account.isDisconnected() && isDisconnectComplete) return
    isDisconnectComplete = false
    hasGivenUp = false
    account.callOffWork()
    resync.cancelRequests()
    scheduler.stop()
    account.setDisconnected(true)
    await connectHost.clearStorage()
    await account.saveDisconnected()
    await signInRecord.clear()
    isDisconnectComplete = true
    connectHost.hide()
    status.setCaptureArmed(false)
    readiness.showDisconnected()
    // Last, since the server can take a minute for each job.
    deps.releaseDeviceJobs().catch(error => devlog(`[connect] device jobs not released: ${errorMessage(error)}`))
  }

  return {
    connect() {
      if (connecting) return connecting
      const own = connect().finally(() => {
        if (connecting === own) connecting = null
      })
      connecting = own
      return own
    },
    disconnect() {
      if (disconnecting) return disconnecting
      overtaken = connecting ?? overtaken
      connecting = null
      disconnecting = disconnect().finally(() => {
        disconnecting = null
      })
      return disconnecting
    },
    isConnecting: () => connecting !== null,
    onSessionLive() {
      if (!hasGivenUp) return
      hasGivenUp = false
      connectHost.hide()
      void signInRecord.record()
    },
    intentGeneration: () => intentGeneration,
  }
}

/** The status after a connect, whose result is undefined when it threw. */
function stateAfterConnect(
  result: LinkedInConnectResult | undefined,
  readiness: LinkedInReadiness,
): [DaemonState, detail: string] {
  if (!result) return ['idle', NOT_CONNECTED_DETAIL]
  if (result.ok) return ['idle', 'up to date']
  if (ARM_REFUSALS.includes(result.error.kind)) return ['idle', 'sign in to zenqo to start capturing']
  if (readiness === 'ready') return ['idle', 'up to date']
  return readiness === 'not-ready' ? ['needs-reconnect', SIGN_IN_DETAIL] : ['idle', NOT_CONNECTED_DETAIL]
}
