import { type Stop, systemTime, type Time } from '@zenqo/contracts/time.ts'
import { type BeginOptions, EngineBase } from '../engine-base.ts'
import type { EngineOptions, Extensions, Namespaces, QueryOptions, Row } from '../engine.ts'
import { createExclusiveSection } from '../exclusive-section.ts'
import type { LiveViews } from '../live/view-request.ts'
import type { BackendMessage } from '../statements/backend-message.ts'
import { type ExchangeOptions, withStatement } from '../statements/run-statements.ts'
import { STORAGE_CAPABILITIES } from '../storage-capabilities.ts'
import { letOthersLeave } from './let-others-leave.ts'
import { connectToOwner, type OwnerConnection } from './owner-connection.ts'

const COPY = /^\s*copy\b/i
const UPDATE_REQUIRED = 'LOCAL_DB_WORKER_UPDATE_REQUIRED'
const updateRequired = (message: string) => Object.assign(new Error(message), { code: UPDATE_REQUIRED })

export interface WorkerClientOptions<E extends Extensions> extends EngineOptions<E> {
  /** Names the store among all windows and workers. */
  id: string
  time?: Time
}

/** A window's engine while the database runs in a worker that all windows share. */
export class MirrorWorkerClient extends EngineBase {
  readonly #owner: OwnerConnection
  readonly #letOthersLeave: () => Promise<void>
  readonly #leaderCallbacks = new Set<() => void>()
  readonly #ownStatements = createExclusiveSection()
  #transactionSection: { isHeld: boolean } | null = null
  #prepared: { generation: number; done: Promise<void> } | null = null

  static async create<E extends Extensions>(worker: Worker, { extensions, ...options }: WorkerClientOptions<E>) {
    const client = new MirrorWorkerClient(worker, options)
    for (const [key, extension] of Object.entries<Extensions[string]>(extensions ?? {})) {
      const { namespaceObj, init } = await extension.setup(client, {}, true)
      if (namespaceObj) Object.assign(client, { [key]: namespaceObj })
      await init?.()
    }
    await client.waitReady
    return client as MirrorWorkerClient & Namespaces<E>
  }

  constructor(worker: Worker, { time = systemTime, ...init }: Omit<WorkerClientOptions<Extensions>, 'extensions'>) {
    super()
    this.#letOthersLeave = () => letOthersLeave(init.id, time)
    this.#owner = connectToOwner({
      worker,
      init,
      time,
      onLeaderChange: () => this.#leaderCallbacks.forEach(callback => callback()),
      onNotification: (channel, payload) => this.listeners.dispatch(channel, payload),
      onFailure: failure => this.notifyOfFailure(failure),
    })
  }

  get waitReady() {
    return this.#owner.whenReady()
  }

  get ready() {
    return this.#owner.isReady
  }

  get closed() {
    return this.#owner.isClosed
  }

  /** Whether this window's own worker owns the database. */
  get isLeader() {
    return this.#owner.isLeader
  }

  async close() {
    if (this.isLeader && !this.closed) await this.#letOthersLeave().catch(() => {})
    this.#owner.close()
  }

  onLeaderChange(callback: () => void): Stop {
    this.#leaderCallbacks.add(callback)
    return () => this.#leaderCallbacks.delete(callback)
  }

  /** The first work on an owner makes sure that it keeps what this window relies on. */
  async _checkReady() {
    await this.waitReady
    const { fence } = this.#owner
    const { generation } = fence
    if (this.#prepared?.generation !== generation) this.#prepared = { generation, done: this.#prepare() }
    const prepared = this.#prepared
    try {
      await prepared.done
    } catch (error) {
      if (this.#prepared === prepared) this.#prepared = null
      throw error
    }
    fence.assert(generation)
  }

  async #prepare() {
    const offered = Object(await this.#owner.call('_checkReady'))
    if (Object.entries(STORAGE_CAPABILITIES).some(([name, version]) => offered[name] !== version)) {
      throw updateRequired('Local storage needs an update before this window can continue')
    }
    // In turn with the other windows: a window in a transaction counts on having the backend alone.
    await this._runExclusiveTransaction(() => this._initArrayTypes())
  }

  _runExclusiveTransaction<T>(work: () => Promise<T>): Promise<T> {
    return this.#runInTransactionSection(() => this.#owner.call('_acquireTransactionLock'), work)
  }

  protected override _runBegunTransaction<T>(work: () => Promise<T>, { admission, isUrgent }: BeginOptions) {
    this._checkDurability()
    return this.#runInTransactionSection(() => this.#owner.call('beginTransaction', admission, isUrgent), work)
  }

  /** The owner leaves the section by itself. */
  override async _commit(isDurable: boolean) {
    if (this.#transactionSection) this.#transactionSection.isHeld = false
    await this.#owner.call('commitTransaction', isDurable)
  }

  #runInTransactionSection<T>(enter: () => Promise<unknown>, work: () => Promise<T>): Promise<T> {
    const section = { isHeld: true }
    const run = async () => {
      this.#transactionSection = section
      try {
        return await work()
      } finally {
        if (this.#transactionSection === section) this.#transactionSection = null
      }
    }
    return this.#runInSection(enter, run, async () => {
      if (section.isHeld) await this.#owner.call('_releaseTransactionLock')
    })
  }

  /** A window that holds the transaction section keeps the others out already. */
  _runExclusiveQuery<T>(work: () => Promise<T>): Promise<T> {
    const { call } = this.#owner
    const enter = () => call('_acquireQueryLock')
    const leave = () => call('_releaseQueryLock')
    return this.#ownStatements.run(() => {
      if (this.#transactionSection) return work()
      return this.#runInSection(enter, work, leave)
    })
  }

  /** Holds a section of the owner across the calls that `work` makes. An owner that has gone took its sections along. */
  async #runInSection<T>(
    enter: () => Promise<unknown>,
    work: () => Promise<T>,
    leave: () => Promise<unknown>,
  ): Promise<T> {
    const { fence } = this.#owner
    fence.assert()
    const scope = fence.begin()
    try {
      await enter()
      try {
        fence.assert(scope.generation)
        const result = await work()
        fence.assert(scope.generation)
        return result
      } finally {
        if (fence.generation === scope.generation) void leave().catch(() => {})
      }
    } finally {
      fence.end(scope)
    }
  }

  /** In one call, so that the other windows don't wait for this one's thread between the steps. */
  override async query<R = Row>(sql: string, params?: readonly unknown[] | null, options: QueryOptions = {}) {
    const { paramTypes, zenqoAdmission, serializers, onNotice, blob } = options
    // Functions can't leave the window, and a file takes calls of its own.
    if (serializers || onNotice || blob || COPY.test(sql)) return super.query<R>(sql, params, options)
    await this._checkReady()
    this._checkDurability()
    const replies = await this.#owner.call('ask', sql, params, { paramTypes, zenqoAdmission }).catch(error => {
      throw withStatement(error, sql, params, options)
    })
    return this.readResult<R>(replies as BackendMessage[], options)
  }

  get remoteViews(): LiveViews {
    const call = async <T>(method: string, ...args: unknown[]) => {
      await this._checkReady()
      this._checkDurability()
      return this.#owner.call(method, ...args) as Promise<T>
    }
    return {
      prepare: () => call('prepareViews'),
      async open(request, onRows) {
        const rows = await call<BackendMessage[] | null>('openView', request)
        if (rows) onRows?.(rows)
        return call('finishView', request.name)
      },
      run: script => call('runOnViews', script),
    }
  }

  async syncToFs(force = false) {
    const saving = this.#owner.call('syncToFs', force)
    if (!force) {
      saving.catch(() => {})
      return
    }
    const isSaved = (await saving) === true
    if (!isSaved) {
      throw updateRequired(
        'Keep existing Zenqo windows open until their changes are verified saved, then finish updating',
      )
    }
  }

  /**
   * Records only that the owner doesn't confirm its saves, because such an owner stays. One that couldn't save makes
   * way for one that opens what is stored, and one that has gone is no failure.
   */
  override _recordDurabilityFailure(error: unknown) {
    if (Object(error).code === UPDATE_REQUIRED) super._recordDurabilityFailure(error)
  }

  execProtocolStream(message: Uint8Array, options?: ExchangeOptions) {
    return this.#owner.call('execProtocolStream', message, zenqoProtocolOptions(options)) as Promise<BackendMessage[]>
  }

  execProtocolRaw(message: Uint8Array, options?: ExchangeOptions) {
    return this.#owner.call('execProtocolRaw', message, zenqoProtocolOptions(options)) as Promise<Uint8Array>
  }

  dumpDataDir(compression?: 'auto' | 'gzip' | 'none') {
    return this.#owner.call('dumpDataDir', compression) as Promise<Blob>
  }

  async _handleBlob(blob?: Blob) {
    await this.#owner.call('_handleBlob', blob)
  }

  _getWrittenBlob() {
    return this.#owner.call('_getWrittenBlob') as Promise<Blob | undefined>
  }

  async _cleanupBlob() {
    await this.#owner.call('_cleanupBlob')
  }
}

/** Callbacks stay in the window. */
function zenqoProtocolOptions({ syncToFs, throwOnError }: ExchangeOptions = {}): ExchangeOptions {
  return {
    ...(typeof syncToFs === 'boolean' && { syncToFs }),
    ...(typeof throwOnError === 'boolean' && { throwOnError }),
  }
}
