import type { Stop } from '@zenqo/contracts/time.ts'
import type { EmbeddedEngine } from '../embedded-engine.ts'
import type { AdmissionScope, QueryOptions } from '../engine.ts'
import { createLiveViews } from '../live/live-views.ts'
import type { OpenedView, ViewRequest } from '../live/view-request.ts'
import type { BackendMessage } from '../statements/backend-message.ts'
import type { ExchangeOptions } from '../statements/run-statements.ts'
import { protocol } from '@electric-sql/pglite'
import { holdLock } from './hold-lock.ts'
import { LeaderChangedError } from './leader-changed-error.ts'
import { tabCloseLockName } from './messages.ts'

/** What a window can have the owner do, by the names that it calls. Once the window has gone, all that it held is given back. */
export function createTabApi(tabId: string, engine: EmbeddedEngine) {
  const querySection = createHeldSection(work => engine._runExclusiveQuery(work))
  const transactionSection = createHeldSection((work, isUrgent) => engine._runExclusiveTransaction(work, isUrgent))
  let lastExchange: Promise<unknown> = Promise.resolve()
  const views = createLiveViews(engine)
  const openingViews = new Map<string, Promise<OpenedView>>()
  /** Remembers a statement that runs: when the window goes, it has to end before the transaction is rolled back. */
  const exchange = <T>(run: Promise<T>) => {
    lastExchange = run
    return run
  }

  // The window holds this lock as long as it lives.
  void holdLock(tabCloseLockName(tabId))
    .then(giveBack)
    .catch((error: unknown) => {
      // A transaction that can't be ended would hold up every other window.
      engine._recordDurabilityFailure(error)
    })

  async function giveBack(release: Stop) {
    release()
    querySection.depart()
    transactionSection.depart()
    await lastExchange.catch(() => {})
    querySection.leave()
    if (!transactionSection.isHeld()) return
    await engine._runExclusiveQuery(() =>
      engine.execProtocolStream(protocol.serialize.query('ROLLBACK'), { syncToFs: false }),
    )
    transactionSection.leave()
  }

  return {
    getDebugLevel: async () => 0,
    close: () => engine.close(),
    async execProtocol(message: Uint8Array, options?: ExchangeOptions) {
      const { messages, data } = await exchange(engine.execProtocol(message, options))
      return { messages, data: withOwnBuffer(data) }
    },
    execProtocolStream: (message: Uint8Array, options?: ExchangeOptions) =>
      exchange(engine.execProtocolStream(message, options)),
    execProtocolRaw: async (message: Uint8Array, options?: ExchangeOptions) =>
      withOwnBuffer(await exchange(engine.execProtocolRaw(message, options))),
    async beginTransaction(admission?: AdmissionScope, isUrgent?: boolean) {
      await transactionSection.enter(isUrgent)
      if (!transactionSection.isHeld()) throw new Error('The window has gone')
      try {
        await exchange(engine._begin(admission))
      } catch (error) {
        transactionSection.leave()
        throw error
      }
    },
    /** Whether it succeeds or not, the next one can begin. */
    commitTransaction: (isDurable: boolean) => exchange(engine._commit(isDurable)).finally(transactionSection.leave),
    ask: (sql: string, params?: readonly unknown[], options?: QueryOptions) => engine.queryRaw(sql, params, options),
    prepareViews: views.prepare,
    /** Returns the query's rows as soon as they are read, if they are wanted early. `finishView` waits for the view. */
    openView: (request: ViewRequest) =>
      new Promise<BackendMessage[] | null>((resolve, reject) => {
        const opening = views.open(request, resolve)
        openingViews.set(request.name, opening)
        opening.then(() => resolve(null), reject)
      }).catch(error => {
        openingViews.delete(request.name)
        throw error
      }),
    async finishView(name: string) {
      const opening = openingViews.get(name)
      // The owner that began it has gone.
      if (!opening) throw new LeaderChangedError()
      return opening.finally(() => openingViews.delete(name))
    },
    runOnViews: views.run,
    dumpDataDir: (compression?: 'auto' | 'gzip' | 'none') => engine.dumpDataDir(compression),
    /** Only the answer true says that all is stored. */
    async syncToFs(force = false) {
      await engine.syncToFs(force)
      return force ? true : undefined
    },
    _handleBlob: (blob?: Blob) => engine._handleBlob(blob),
    _getWrittenBlob: () => engine._getWrittenBlob(),
    _cleanupBlob: () => engine._cleanupBlob(),
    _checkReady: () => engine._checkReady(),
    _acquireQueryLock: querySection.enter,
    _releaseQueryLock: async () => querySection.leave(),
    _acquireTransactionLock: transactionSection.enter,
    _releaseTransactionLock: async () => transactionSection.leave(),
  }
}

/**
 * A section of the engine that is held on behalf of a window, from one of its calls to another. To the engine it is
 * work, which ends when the window leaves the section.
 */
function createHeldSection(runExclusive: (work: () => Promise<void>, isUrgent?: boolean) => Promise<void>) {
  let release: Stop | null = null
  let departed = false
  return {
    enter: (isUrgent?: boolean) =>
      new Promise<void>((entered, failed) => {
        const hold = () =>
          new Promise<void>(leave => {
            if (departed) leave()
            else release = leave
            entered()
          })
        runExclusive(hold, isUrgent).catch(failed)
      }),
    leave() {
      release?.()
      release = null
    },
    isHeld: () => release !== null,
    /** From now on it is left as soon as it is entered. */
    depart() {
      departed = true
    },
  }
}

/** A part of a larger buffer would take all of it along to the window. */
const withOwnBuffer = (bytes: Uint8Array) => (bytes.byteLength === bytes.buffer.byteLength ? bytes : bytes.slice())
