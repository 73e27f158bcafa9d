import { PGlite, type PGliteOptions } from '@electric-sql/pglite'
import { EngineBase } from './engine-base.ts'
import type { EngineOptions, Extensions, Namespaces } from './engine.ts'
import { createExclusiveSection } from './exclusive-section.ts'
import type { BackendMessage } from './statements/backend-message.ts'
import type { ExchangeOptions } from './statements/run-statements.ts'
import { TIME_PARSERS } from './statements/time-parsers.ts'
import { STORAGE_CAPABILITIES } from './storage-capabilities.ts'
import type { EngineStorage } from './storage/engine-storage.ts'
import { createMemoryStorage } from './storage/memory-storage.ts'

export interface EmbeddedEngineOptions<E extends Extensions = Extensions> extends Omit<EngineOptions<E>, 'dataDir'> {
  /** Default: memory. */
  storage?: EngineStorage
  /** The backend's program and its files, where the platform doesn't find them by itself. */
  program?: Pick<PGliteOptions, 'pgliteWasmModule' | 'fsBundle'>
}

/** The database itself, running in this page or worker. Its files live in memory, and a flush stores them. */
export class EmbeddedEngine extends EngineBase {
  static readonly defaultStartParams: readonly string[] = PGlite.defaultStartParams

  readonly waitReady: Promise<void>
  readonly #backend: PGlite
  readonly #storage: EngineStorage
  readonly #relaxedDurability: boolean
  readonly #closeSteps: (() => Promise<void>)[] = []
  readonly #querySection = createExclusiveSection()
  readonly #transactionSection = createExclusiveSection()
  readonly #flushSection = createExclusiveSection()
  #flushPending = false
  #state: 'starting' | 'started' | 'closing' | 'closed' = 'starting'
  #hasBackend = true

  static async create<E extends Extensions>(options: EmbeddedEngineOptions<E> = {}) {
    const engine = new EmbeddedEngine(options)
    await engine.waitReady
    return engine as EmbeddedEngine & Namespaces<E>
  }

  constructor({ storage, program, relaxedDurability, startParams, extensions }: EmbeddedEngineOptions) {
    super()
    this.#storage = storage ?? createMemoryStorage()
    this.#relaxedDurability = relaxedDurability ?? false
    this.#backend = new PGlite({
      fs: this.#storage.filesystem,
      parsers: TIME_PARSERS,
      ...program,
      ...(startParams && { startParams }),
    })
    this.waitReady = this.#start(extensions ?? {})
    this.waitReady.catch(() => {})
  }

  get ready() {
    return this.#state === 'started'
  }

  get closed() {
    return this.#state === 'closed'
  }

  /** The backend's file system, for code that reads the data directory. */
  get files() {
    return this.#backend.Module.FS
  }

  async #start(extensions: Extensions): Promise<void> {
    await this.#backend.waitReady
    Object.assign(this.parsers, this.#backend.parsers)
    Object.assign(this.serializers, this.#backend.serializers)
    this.#backend.onNotification((channel, payload) => this.listeners.dispatch(channel, payload))
    const parts = []
    for (const [key, extension] of Object.entries(extensions)) {
      const part = await extension.setup(this, {})
      if (part.namespaceObj) Object.assign(this, { [key]: part.namespaceObj })
      if (part.close) this.#closeSteps.push(() => part.close!())
      parts.push(part)
    }
    this.#state = 'started'
    for (const part of parts) await part.init?.()
  }

  /** Returns what a window compares with its own demands before it works on this engine. */
  async _checkReady() {
    if (this.#state === 'closing') throw new Error('The database is closing')
    if (this.#state === 'closed') throw new Error('The database is closed')
    if (this.#state === 'starting') await this.waitReady
    return STORAGE_CAPABILITIES
  }

  _runExclusiveQuery<T>(work: () => Promise<T>) {
    return this.#querySection.run(work)
  }

  _runExclusiveTransaction<T>(work: () => Promise<T>, isUrgent?: boolean) {
    return this.#transactionSection.run(work, isUrgent)
  }

  async syncToFs(force = false) {
    if (!force) return this._zenqoFlushToFs()
    this._checkDurability()
    await this._zenqoFlushToFs(true)
    this._checkDurability()
  }

  /** Requests that can wait share the next flush; a forced one has a flush of its own, which covers all that came before. */
  async _zenqoFlushToFs(force = false): Promise<void> {
    if (this.#flushPending && !force) return
    this.#flushPending = true
    const flushed = this.#flushSection.run(async () => {
      this.#flushPending = false
      try {
        await this.#storage.flush()
      } catch (error) {
        this._recordDurabilityFailure(error)
        throw error
      }
    })
    if (force || !this.#relaxedDurability) await flushed
    else flushed.catch(() => {})
  }

  /**
   * Doesn't wait for work that is still running. When the first flush or the backend's end fails, that doesn't matter
   * as long as the last flush succeeds.
   */
  async close() {
    await this._checkReady()
    this.#state = 'closing'
    for (const closeStep of this.#closeSteps) await closeStep()
    await this._zenqoFlushToFs(true).catch(() => {})
    this.#hasBackend = false
    await this.#backend.close().catch(() => {})
    await this._zenqoFlushToFs(true)
    await this.#storage.close()
    this.#state = 'closed'
  }

  /** A backend that has ended would never return from a statement that was still waiting for its turn. */
  #assertBackend() {
    if (!this.#hasBackend) throw new Error('The database is closed')
  }

  async execProtocolRaw(message: Uint8Array, { syncToFs = true }: ExchangeOptions = {}): Promise<Uint8Array> {
    this.#assertBackend()
    const reply = await this.#backend.execProtocolRaw(message, { syncToFs: false })
    if (syncToFs) await this.syncToFs()
    return reply
  }

  async execProtocol(message: Uint8Array, { syncToFs = true, ...options }: ExchangeOptions = {}) {
    this.#assertBackend()
    const reply = await this.#backend.execProtocol(message, { ...options, syncToFs: false })
    if (syncToFs) await this.syncToFs()
    return reply
  }

  async execProtocolStream(message: Uint8Array, options?: ExchangeOptions): Promise<BackendMessage[]> {
    return (await this.execProtocol(message, options)).messages
  }

  execProtocolRawSync(message: Uint8Array): Uint8Array {
    return this.#backend.execProtocolRawSync(message)
  }

  isInTransaction() {
    return this.#backend.isInTransaction()
  }

  async dumpDataDir(compression?: 'auto' | 'gzip' | 'none') {
    await this._checkReady()
    return this.#backend.dumpDataDir(compression)
  }

  _handleBlob(blob?: Blob) {
    return this.#backend._handleBlob(blob)
  }

  _getWrittenBlob() {
    return this.#backend._getWrittenBlob()
  }

  _cleanupBlob() {
    return this.#backend._cleanupBlob()
  }
}
