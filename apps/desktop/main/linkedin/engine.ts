import { errorMessage } from '@zenqo/contracts/error-message.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import type { HostMessages } from '../../platform/desktop-shell.ts'
import type { MacStorage } from '../shell/storage/mac-storage.ts'
import { FETCH_TIMEOUT_MS, type LinkedInHttpPort, synthetic } from './http-port.ts'
import {
  createThrottlePause,
  holdWhileThrottled,
  isAnomalyStatus,
  type ThrottlePause,
} from './pacing/throttle-pause.ts'
import { DEFAULT_VOYAGER_PINS } from './pins/pins.ts'
import { MacProviderAccessArbiter, withMacProviderLease } from './provider-lease.ts'
import { createMacMemberProbe } from './session/member-probe.ts'
import { createSessionReadiness, type LinkedInSessionReadiness } from './session/readiness.ts'
import { createSessionManager, type SessionManager } from './session/session-manager.ts'
import { createMacSessionPort, type LinkedInSessionPort } from './session/session-port.ts'
import { VoyagerError } from './voyager-error.ts'
import { type ChallengeLatch, guardAgainstChallenge } from './voyager/challenge-guard.ts'
import { CONNECTIONS_PAGE_SIZE, createVoyagerClient, type VoyagerClient } from './voyager/client.ts'
import { createMacLinkedInApiPort } from './window/api-port.ts'
import type { ConnectHost } from './window/connect-host.ts'
import type { LoadLimit } from './window/feed-loader.ts'
import { createIpcRunFetch, type RunFetch } from './window/run-fetch.ts'

/** The server's refusals of a whole page: an error answer without a body, and an endless redirect. */
const REFUSED_LOADS = ['ERR_HTTP_RESPONSE_CODE_FAILURE', 'ERR_TOO_MANY_REDIRECTS']
/** Failures that say nothing about LinkedIn: another page took the place of this one, or the computer is offline. */
const UNSENT = /ERR_ABORTED|ERR_INTERNET_DISCONNECTED|ERR_NAME_NOT_RESOLVED/

export interface LinkedInEngine {
  client: VoyagerClient
  /** Takes the maintenance lease for each request, and so gives way to foreground work. */
  http: LinkedInHttpPort
  /**
   * The only port for use inside `runWithForegroundProviderLease`: `client` and `http` would wait there for ever. After a
   * challenge or a 429 it returns that status without a request, until the user has connected or the pause is over.
   */
  localToolHttp: LinkedInHttpPort
  runWithForegroundProviderLease<Value>(operation: (signal: AbortSignal) => Promise<Value>): Promise<Value>
  /** Begun by any throttled or lost answer, also to foreground work. Background work asks it before each thing it begins. */
  throttlePause: ThrottlePause
  /** When the latest request was sent, by the monotonic clock. */
  lastSentAt(): number
  /** How many answers in a row, to whatever work, were no success. */
  refusals(): number
  session: LinkedInSessionPort
  sessionManager: SessionManager
  readiness: LinkedInSessionReadiness
}

export interface EngineDeps extends ChallengeLatch {
  connectHost: Pick<ConnectHost, 'session' | 'webContents' | 'ensureFeedLoaded'>
  messages: HostMessages
  storage: Pick<MacStorage, 'engine'>
  time: Time
  /** The session has expired. */
  onReauth(reason: string): void
  /** A request met a checkpoint or sign-in page at this URL. */
  onCheckpoint(url: string): void
  /** LinkedIn throttled a request. Called once for each. */
  onPacingAnomaly(): void
}

/** Sends no request and starts no timer. */
export function composeEngine(deps: EngineDeps): LinkedInEngine {
  const { connectHost, messages, time } = deps
  const session = createMacSessionPort(connectHost.session, deps.onReauth)
  const throttlePause = createThrottlePause({
    store: deps.storage.engine.persistent,
    time,
    onThrottled: deps.onPacingAnomaly,
  })
  connectHost.webContents().onLoadFailed(({ isMainFrame, description }) => {
    // The pause for a 999 ends when the user connects again, and a new sign-in can end an endless redirect.
    if (isMainFrame && REFUSED_LOADS.includes(description)) throttlePause.begin(999)
  })
  const askPage = createIpcRunFetch({ messages, webContents: connectHost.webContents, time })
  function recordContact({ signal }: LoadLimit, error?: string) {
    if (!signal?.aborted && !UNSENT.test(error ?? '')) throttlePause.recordContact(!error)
  }
  let lastSentAt = -Infinity
  let refusals = 0
  const runFetch: RunFetch = async request => {
    lastSentAt = time.monotonic()
    const result = await askPage(request)
    // Checked before `createMacLinkedInApiPort` gives checkpoint pages the status 999 too.
    if (isAnomalyStatus(result.status)) throttlePause.begin(result.status)
    recordContact(request, result.error)
    if (!result.error) refusals = result.ok ? 0 : refusals + 1
    return result
  }
  async function ensureOnLinkedIn(limit: LoadLimit) {
    try {
      const isLoaded = await connectHost.ensureFeedLoaded(limit)
      if (!isLoaded) recordContact(limit, 'timeout')
      return isLoaded
    } catch (error) {
      recordContact(limit, errorMessage(error))
      throw error
    }
  }
  const pageHttp = createMacLinkedInApiPort({
    runFetch,
    ensureOnLinkedIn,
    onCheckpoint: deps.onCheckpoint,
  })
  const guardedHttp = guardAgainstChallenge(pageHttp, deps)
  const localToolHttp: LinkedInHttpPort = {
    async fetch(request) {
      if (await throttlePause.isRateLimited()) return synthetic(429)
      return guardedHttp.fetch(request).catch(error => {
        // The agent's reads expect a refusal as a response.
        if (error instanceof VoyagerError) return synthetic(error.status)
        throw error
      })
    },
  }
  const arbiter = new MacProviderAccessArbiter()
  const backgroundHttp = holdWhileThrottled(pageHttp, throttlePause)
  const withLease = (port: LinkedInHttpPort) => withMacProviderLease(port, arbiter, 'maintenance')
  const client = createVoyagerClient({
    session,
    withLease,
    http: backgroundHttp,
    foregroundHttp: pageHttp,
    pins: DEFAULT_VOYAGER_PINS,
    connectionsPageSize: CONNECTIONS_PAGE_SIZE,
    fetchTimeoutMs: FETCH_TIMEOUT_MS,
    recordChallenge: deps.recordChallenge,
    challengeBlocked: deps.challengeBlocked,
    now: time.now,
  })
  const probe = createMacMemberProbe(client)
  return {
    client,
    http: withLease(backgroundHttp),
    localToolHttp,
    runWithForegroundProviderLease: operation => arbiter.run('foreground', operation),
    throttlePause,
    lastSentAt: () => lastSentAt,
    refusals: () => refusals,
    session,
    sessionManager: createSessionManager({ session, storage: deps.storage.engine, probe, now: time.now }),
    readiness: createSessionReadiness({ session, probe }),
  }
}
