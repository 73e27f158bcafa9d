/*
 * Records one mount of the local database, partly as log lines and partly in the registry that
 * diagnostics read. The mount record goes into the registry at once, and the returned methods
 * change that same object later, so it needs no second push. Durations count from the call of
 * createMountLog, which therefore belongs before the opening begins.
 */
import type { Time } from '@zenqo/contracts/time.ts'
import { getRegistry, type MountRecord } from '../diagnostics/doctor-registry.ts'
import { isDebugEnabled } from '../diagnostics/is-debug-enabled.ts'
import type { StructuredLogger } from '../engine/logging/logger.ts'
import type { LocalDbValue } from './local-db-value.ts'

const TOKEN_LENGTH = 6
const CONNECTIONS = { phase: 'provider-connections' }

/** Writes down how one life of the local database goes: in the log, and for a diagnostics report. */
export function createMountLog(logger: StructuredLogger, time: Time) {
  const mountedAt = time.now()
  // Takes base-36 digits after the leading "0.", at most six of them: 0.5 becomes "0.i" and gives
  // the token "i".
  const token = Math.random()
    .toString(36)
    .slice(2, 2 + TOKEN_LENGTH)
  const mount: MountRecord = {
    token,
    mountedAt,
    unmountedAt: null,
    lastStatus: 'cold',
    bootstrapResolvedAt: null,
    cancelledBeforeResolve: false,
  }
  const registry = getRegistry()
  registry.providerMounts.push(mount)
  registry.bootstrap.startedAt = mountedAt
  logger.info('local-db-provider.bootstrap.start', { mountToken: token })
  let wasReady = false

  return {
    token,
    timings: { admissionMs: 0, openMs: 0, initStoresMs: 0 },

    published({ status, db, error, isCold }: LocalDbValue) {
      mount.lastStatus = status
      if (isDebugEnabled()) registry.localDb = db
      registry.contextValue = { status, hasDb: db !== null, errorMessage: error?.message ?? null }
      // Logged once per mount: an open database that is still cold doesn't count, and wasReady
      // keeps a later return to "open" from logging it again.
      if (wasReady || status !== 'open' || isCold) return
      wasReady = true
      logger.info('local-db-provider.cold.first-signal', { firstColdSignalMs: time.now() - mountedAt })
    },

    connectionsLoaded(count: number) {
      logger.info('local-db-provider.stores.hydrated', { ...CONNECTIONS, connectionsLoaded: count, totalLoaded: count })
    },

    connectionsFailed({ message }: Error) {
      logger.warn('local-db-provider.stores.partial', { ...CONNECTIONS, error: message })
    },

    openingEnded() {
      registry.bootstrap.resolvedAt = mount.bootstrapResolvedAt = time.now()
    },

    /** The opening ended after it had been given up. */
    stalled(stage: 'post-bootstrap' | 'catch') {
      Object.assign(mount, { lastStatus: 'stalled', cancelledBeforeResolve: true })
      logger.info('local-db-provider.bootstrap.stalled', { mountToken: token, stage })
    },

    // Has to be called on the log object itself, because it reads this.timings. Stages that nobody
    // has timed are logged as 0.
    async bootTimings(bootKind: 'warm' | 'cold' | 'error') {
      // Read before the storage estimate is awaited, so that this wait isn't counted.
      const totalToOpenMs = time.now() - mountedAt
      const storeBytes = await measureStoreMass()
      // Nothing precedes the admission any more, but the log's readers know the field.
      const timings = { preflightMs: 0, ...this.timings, totalToOpenMs }
      logger.info('local-db-provider.boot.timings', { bootKind, ...timings, storeBytes })
    },

    unmounted() {
      mount.unmountedAt = time.now()
      logger.info('local-db-provider.bootstrap.unmount', { mountToken: token })
    },
  }
}

/** In bytes, or null when the page can't tell. */
async function measureStoreMass(): Promise<number | null> {
  // Without navigator.storage the chain gives undefined, and a failed estimate gives null. Both
  // are returned as null.
  const estimate = await globalThis.navigator?.storage?.estimate().catch(() => null)
  return estimate?.usage ?? null
}
