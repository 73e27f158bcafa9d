/*
 * Loads the monitoring clients on the first signed-in route and shuts them down once the server
 * answers that the session is gone. Calls go through one shared promise, so those made during
 * loading run when it resolves. `followMonitoringRoute` drives the phases and needs a call for
 * each route change, as nothing here watches the address.
 */
import { sleep, type Time } from '@zenqo/contracts/time.ts'
import { errorStatus } from '@zenqo/hooks/server/server-error.ts'
import type { LogFields } from '@zenqo/local-db/engine/logging/logger.ts'
import { cleanUp, expireCookie } from '../cookies.ts'
import { type Place, productionBrowserTelemetry, signedInRoute } from '../place.ts'
import type { RequestAudience } from '../request-audience.ts'

const SESSION_ANSWER_MS = 5000
/** The clients write their cookie once more after the consent is withdrawn. */
const STOP_SETTLE_MS = 50
const MONITORING_SESSION_COOKIES = ['_dd_s_v2', '_dd_s']
const MONITORING_TAB_KEY = '_dd_tab_id'

export interface MonitoringClients {
  setUser(id: string): void
  addAction(name: string, fields: LogFields): void
  addError(error: Error, fields: LogFields): void
  withdrawConsent(): void
}

export interface MonitoringOptions {
  readPlace(): Place
  /** Null without the settings. */
  startClients: (() => Promise<MonitoringClients>) | null
  requestAudience: RequestAudience
  time: Time
}

/** Runs from the first signed-in route on, and stops for good once the user has left it and signed out. */
export function createMonitoring({ readPlace, startClients, requestAudience, time }: MonitoringOptions) {
  // Moves forward only, from `off` to `running` to `stopped`.
  let phase: 'off' | 'running' | 'stopped' = 'off'
  // Until the start this resolves to null, so actions and errors reported earlier are dropped.
  let clients: Promise<MonitoringClients | null> = Promise.resolve(null)
  let userId: string | null = null
  let wasSignedIn = false
  let isChecking = false

  const withClients = (use: (clients: MonitoringClients) => void) => void clients.then(loaded => loaded && use(loaded))

  function setUser(id: string) {
    // Kept apart from the clients, so that a user named before the start can be passed on by
    // `startMonitoring`.
    userId = id
    withClients(loaded => loaded.setUser(id))
  }

  function startMonitoring() {
    if (phase !== 'off') return
    phase = 'running'
    // The phase is already `running` here, so later routes do not try again, and a stop still
    // clears the cookies.
    if (!startClients || !productionBrowserTelemetry(readPlace().href)) return
    // There is nowhere to report that monitoring failed to load.
    clients = startClients().catch(() => null)
    if (userId) setUser(userId)
  }

  async function stopMonitoring() {
    if (phase === 'stopped') return
    // Set before the first await, so that a second call returns at once and no route can start
    // monitoring again.
    phase = 'stopped'
    // Waits for a load still under way, so clients that arrive late have their consent withdrawn
    // too.
    const running = await clients
    if (running) {
      running.withdrawConsent()
      await sleep(time, STOP_SETTLE_MS)
    }
    cleanUp(
      () => MONITORING_SESSION_COOKIES.forEach(expireCookie),
      () => sessionStorage.removeItem(MONITORING_TAB_KEY),
    )
  }

  async function recheckSession() {
    if (isChecking) return
    isChecking = true
    try {
      await requestAudience('web', { timeoutMs: SESSION_ANSWER_MS })
    } catch (error) {
      // Only a 401 proves the user signed out. After a timeout or another error monitoring runs
      // on, and the next check comes when a signed-in route is left again.
      if (errorStatus(error) === 401) await stopMonitoring()
    } finally {
      isChecking = false
    }
  }

  return {
    setUser,
    addAction: (name: string, fields: LogFields) => withClients(loaded => loaded.addAction(name, fields)),
    addError: (error: Error, fields: LogFields) => withClients(loaded => loaded.addError(error, fields)),
    followMonitoringRoute() {
      const { href, pathname } = readPlace()
      const isSignedIn = signedInRoute(href, pathname)
      if (isSignedIn) startMonitoring()
      else if (wasSignedIn && phase === 'running') void recheckSession()
      wasSignedIn = isSignedIn
    },
  }
}
