/*
 * Takes a user's database through opening, use, renewed admission and closing, and tells
 * subscribers of each step. The state is one value, which publish replaces, with the connections
 * beside it. An opening that succeeds goes through adopt, which starts the follower of connections
 * and the keeper of the admission; a renewal comes back through followAgain. The shared abort
 * signal and the canGoOn check keep late failures from being published after the close. The close
 * runs once, whether the window asks for it or the end of the session does.
 */
import { type Stop, systemTime, type Time } from '@zenqo/contracts/time.ts'
import type { ProviderConnection } from '../display/provider-connection.ts'
import type { AccountScope } from '../engine/admission/account-scope.ts'
import { asError } from '../engine/as-error.ts'
import type { StructuredLogger } from '../engine/logging/logger.ts'
import { isLocalDbAbortCloseFailure } from '../engine/opening/abortable-open.ts'
import { localDbName } from '../mirror/local-db-name.ts'
import type { AdmittedDb } from '../replication/admitted-db.ts'
import type { DeliveryWake } from '../replication/leading/delivery-wake.ts'
import { isAdmissionError } from './admission-errors.ts'
import { type CloseOutcome, closeMirror, closeUnopened, isMirrorSaved } from './close-mirror.ts'
import { setLastMirror } from './departure/close-for-session-end.ts'
import { registerSessionDeparture } from './departure/session-departure.ts'
import { waitForLocalChanges } from './departure/wait-for-local-changes.ts'
import { followConnections } from './follow-connections.ts'
import { keepAdmitted } from './keep-admitted.ts'
import { COLD, type LocalDbValue } from './local-db-value.ts'
import { createMountLog } from './mount-log.ts'
import { type Opening, openWhenAdmitted } from './open-when-admitted.ts'
import { StoreLoadError } from './store-load-error.ts'
import { retireLegacyLocalDbs } from './stored/delete-store.ts'
import { hasOpenedBefore, rememberOpening } from './stored/presence-marker.ts'

export interface WindowMirrorOptions extends Pick<Opening, 'requestAdmission' | 'openDb'> {
  scope: AccountScope
  logger: StructuredLogger
  wake: DeliveryWake
  /** Resolves once the views have asked for what they need first. Default: at once. */
  giveWay?: () => Promise<void>
  time?: Time
}

export interface WindowMirror {
  getValue(): LocalDbValue
  /** The user's connected accounts. After a lapse of the lease they are those of before, until they have been read again. */
  getConnections(): readonly ProviderConnection[]
  /** Notifies of every new value, and of new connections. */
  subscribe(listener: () => void): Stop
  close(): void
}

/** A window's hold on the user's store, for one workspace: opened, kept admitted, and closed. */
export function openWindowMirror(options: WindowMirrorOptions): WindowMirror {
  const { scope, logger, requestAdmission, openDb, wake, giveWay = async () => {}, time = systemTime } = options
  const dbName = localDbName(scope.userId)
  // Read now, because adopt calls rememberOpening before it logs the timings under this kind.
  const bootKind = hasOpenedBefore(dbName) ? 'warm' : 'cold'
  const log = createMountLog(logger, time)
  const controller = new AbortController()
  const { signal } = controller
  const listeners = new Set<() => void>()
  let value: LocalDbValue = COLD
  let connections: readonly ProviderConnection[] = []
  let stopFollowing: (() => Promise<void>) | null = null
  let ended: Promise<CloseOutcome> | null = null

  // The value is replaced before the listeners run, so getValue already gives them the new one.
  // Connections are dropped on an error or without a database, but stay through 'reconnecting',
  // which still carries its database.
  function publish(next: LocalDbValue) {
    value = next
    if (next.status === 'error' || next.db === null) connections = []
    log.published(next)
    for (const listener of listeners) listener()
  }

  // The database stays in the value, so that close can still find it and hand it to closeMirror.
  function fail(error: Error) {
    publish({ status: 'error', db: value.db, error, isCold: value.isCold })
    void log.bootTimings('error')
  }

  /** An error is for good, and so is the end. */
  const canGoOn = () => !signal.aborted && value.status !== 'error'

  /** Returns false only when it left a database open that can't be closed any more. */
  async function open(): Promise<boolean> {
    let db: AdmittedDb
    try {
      const opening = openWhenAdmitted({ requestAdmission, openDb, logger, time, signal, timings: log.timings })
      db = await opening.finally(log.openingEnded)
    } catch (cause) {
      // An abort means that the window is closing, so no error is published. The answer depends on
      // whether the abort could close what it had opened.
      if (signal.aborted) {
        log.stalled('catch')
        return !isLocalDbAbortCloseFailure(cause)
      }
      const error = asError(cause)
      logger.error('local-db-provider.open.failed-preserving-state', { mountToken: log.token, error: error.message })
      fail(error)
      return true
    }
    // The close came while the opening was still under way and found no database in the value, so
    // this one has to be closed here.
    if (signal.aborted) {
      log.stalled('post-bootstrap')
      return db.close().then(
        () => true,
        () => false,
      )
    }
    adopt(db)
    return true
  }

  function adopt(db: AdmittedDb) {
    rememberOpening(dbName)
    retireLegacyLocalDbs(logger)
    follow(db)
    logger.info('local-db-provider.bootstrap.complete', { mountToken: log.token })
    void log.bootTimings(bootKind)
    db.onFailure?.(failure => {
      if (!canGoOn()) return
      logger.error('local-db-provider.database-lost', { mountToken: log.token, error: failure.message })
      // What is stored can be loaded again, and the user is told so.
      fail(new StoreLoadError('data', failure))
    })
    const { admission: fence } = db
    const onReadmitted = () => void followAgain(db)
    // This runs as long as the hold does. It fails the mirror only when it ends with a reason, and
    // not after a close or an earlier error.
    void keepAdmitted({ fence, requestAdmission, wake, logger, time, signal, onReadmitted }).then(reason => {
      if (!reason || !canGoOn()) return
      logger.warn('local-db-provider.reconnect-failed', { error: reason.message })
      fail(reason)
    })
  }

  /** Reads what every screen needs. That ends when the present lease lapses. */
  function follow(db: AdmittedDb) {
    const { epoch } = db.admission
    stopFollowing = followConnections(db, {
      begin: giveWay(),
      onChange(next) {
        if (value.status !== 'open') return
        // The first answer ends the cold phase, so the load is logged once for each time of
        // following.
        if (value.isCold) log.connectionsLoaded(next.length)
        // Set before publish, so that listeners find the new value and the new connections
        // together.
        connections = next
        publish({ ...value, isCold: false })
      },
      onError(error) {
        if (!canGoOn()) return
        if (value.isCold) log.connectionsFailed(error)
        const { accessState, epoch: present } = db.admission
        // The lease has lapsed when access is locked, or active again under another epoch. Begun
        // at epoch 4, an error at active epoch 5 counts as a lapse, and one at active epoch 4
        // doesn't.
        const hasLapsed = accessState === 'locked' || (accessState === 'active' && present !== epoch)
        // Both are needed to go on: a lapse, and an error of admission. Otherwise the error is
        // final. While reconnecting, the database is kept until followAgain reads from it.
        if (!hasLapsed || !isAdmissionError(error)) return fail(error)
        logger.warn('local-db-provider.reconnecting', { error: error.message })
        publish({ status: 'reconnecting', db, error: null, isCold: true })
      },
    })
    publish({ status: 'open', db, error: null, isCold: true })
  }

  async function followAgain(db: AdmittedDb) {
    if (!canGoOn()) return
    const { epoch } = db.admission
    publish({ status: 'reconnecting', db, error: null, isCold: true })
    // The old follower has to end first, or two of them would report into the same value.
    await stopFollowing?.()
    // After another lapse, the next renewal comes back to this.
    if (!canGoOn() || db.admission.accessState !== 'active' || db.admission.epoch !== epoch) return
    follow(db)
    logger.info('local-db-provider.admission-recovered', { epoch })
  }

  function close() {
    if (ended) return ended
    // Taken before publish(COLD) replaces the value, since it decides below which way to close.
    const { db } = value
    controller.abort()
    stopPreparing()
    log.unmounted()
    publish(COLD)
    // Started but not awaited: closeMirror gets the promise, and close can set its own result at
    // once for later callers to share.
    const unfollowed = stopFollowing?.()
    ended = db ? closeMirror(db, { unfollowed, logger, time }) : closeUnopened(opening, { logger, time })
    return ended
  }

  const stopPreparing = registerSessionDeparture({
    userId: scope.userId,
    phase: 'drain',
    async run() {
      const { db, status } = value
      // Nothing can be sent from there any more, and whatever is unsent stays.
      if (status === 'error') return true
      if (db === null) return false
      const canLeave = await waitForLocalChanges(db, { time })
      // The database may have been closed or replaced in the value during the wait, and then the
      // answer is no.
      return canLeave && value.db === db
    },
  })
  setLastMirror({
    userId: scope.userId,
    isSaved: async () => value.db !== null && value.status !== 'error' && isMirrorSaved(value.db, time),
    async close(preserveUnsentChanges) {
      const { isClosed, isSaved } = await close()
      // With unsaved changes, a completed close gives false if they were to be preserved and true
      // if they weren't. A close that didn't complete gives false either way.
      return isClosed && (isSaved || !preserveUnsentChanges)
    },
  })
  publish({ ...COLD, status: 'opening' })
  // Starts after 'opening' is published, because a failure thrown at once would publish its error
  // before this call returns.
  const opening = open()
  return {
    getValue: () => value,
    getConnections: () => connections,
    // The set holds a listener once, however often it is added, and the first stop removes it.
    subscribe(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    close: () => void close(),
  }
}
