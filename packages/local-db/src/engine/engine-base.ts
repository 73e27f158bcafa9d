import type { Stop } from '@zenqo/contracts/time.ts'
import { types } from '@electric-sql/pglite'
import type {
  AdmissionScope,
  Engine,
  EngineTransaction,
  NotificationCallback,
  QueryOptions,
  ResultSet,
  Row,
  StatementRunner,
  Unlisten,
} from './engine.ts'
import { createNotificationListeners } from './notification-listeners.ts'
import { openTransaction } from './open-transaction.ts'
import { PersistenceFailure } from './persistence-failure.ts'
import { readArrayTypes } from './statements/array-types.ts'
import type { BackendMessage } from './statements/backend-message.ts'
import {
  type Backend,
  changesRows,
  describeParameters,
  type ExchangeOptions,
  readResults,
  runRawStatement,
  runScript,
  runStatement,
} from './statements/run-statements.ts'
import { TIME_PARSERS } from './statements/time-parsers.ts'

export interface BeginOptions {
  admission: AdmissionScope | undefined
  /** For the user's own changes, which must not wait until a long queue of reads and delivered rows is done. */
  isUrgent: boolean
}

type TransactionWork<T> = (transaction: EngineTransaction) => Promise<T>

/**
 * The rules that hold wherever the backend runs: what was written is stored before the call resolves, there is
 * one transaction at a time, and after a failed save nothing runs until the data is opened again.
 */
export abstract class EngineBase implements Engine, Backend {
  abstract readonly ready: boolean
  abstract readonly closed: boolean
  abstract readonly waitReady: Promise<void>
  readonly parsers: Backend['parsers'] = { ...types.parsers, ...TIME_PARSERS }
  readonly serializers: Backend['serializers'] = { ...types.serializers }
  readonly parameterTypes: Backend['parameterTypes'] = new Map()
  protected readonly listeners = createNotificationListeners()
  #persistenceFailure: PersistenceFailure | null = null
  readonly #failureCallbacks = new Set<(failure: Error) => void>()

  /** Waits until the engine has started; fails when it is closing or closed. */
  abstract _checkReady(): Promise<unknown>
  /** Urgent work goes before all other that still waits. */
  abstract _runExclusiveTransaction<T>(work: () => Promise<T>, isUrgent?: boolean): Promise<T>
  abstract _runExclusiveQuery<T>(work: () => Promise<T>): Promise<T>
  abstract syncToFs(force?: boolean): Promise<void>
  abstract execProtocolStream(message: Uint8Array, options?: ExchangeOptions): Promise<BackendMessage[]>
  abstract _handleBlob(blob?: Blob): Promise<void>
  abstract _getWrittenBlob(): Promise<Blob | undefined>
  abstract _cleanupBlob(): Promise<void>
  abstract close(): Promise<void>

  /** Statements as they are, without saving. */
  readonly #statements: StatementRunner = {
    query: (sql, params, options) => this._runExclusiveQuery(() => runStatement(this, sql, params, options)),
    sql: (strings, ...values) => this.#statements.query(withNumberedParameters(strings), values),
    exec: (sql, options) => this._runExclusiveQuery(() => runScript(this, sql, options)),
    queryRaw: (sql, params, options) => this._runExclusiveQuery(() => runRawStatement(this, sql, params, options)),
  }

  query<R = Row>(sql: string, params?: readonly unknown[] | null, options?: QueryOptions): Promise<ResultSet<R>> {
    return this.#runAlone(
      options,
      () => this.#statements.query<R>(sql, params, options),
      ({ affectedRows }) => affectedRows > 0,
    )
  }

  /** As `query`, for a window that reads the result itself. */
  queryRaw(sql: string, params?: readonly unknown[] | null, options?: QueryOptions): Promise<BackendMessage[]> {
    return this.#runAlone(options, () => this.#statements.queryRaw(sql, params, options), changesRows)
  }

  async #runAlone<T>(options: QueryOptions | undefined, run: () => Promise<T>, hasWritten: (result: T) => boolean) {
    await this._checkReady()
    return this._runExclusiveTransaction(async () => {
      this._checkDurability()
      if (options?.zenqoAdmission) await this.#checkAdmission(options.zenqoAdmission)
      const result = await run()
      await (hasWritten(result) ? this.#save() : this.syncToFs())
      return result
    })
  }

  readResult<R = Row>(replies: BackendMessage[], options: QueryOptions = {}): ResultSet<R> {
    return readResults(this, replies, options)[0] as ResultSet<R>
  }

  sql<R = Row>(strings: TemplateStringsArray, ...values: unknown[]): Promise<ResultSet<R>> {
    return this.query(withNumberedParameters(strings), values)
  }

  async exec(sql: string, options?: QueryOptions): Promise<ResultSet[]> {
    await this._checkReady()
    return this._runExclusiveTransaction(async () => {
      this._checkDurability()
      const results = await this.#statements.exec(sql, options)
      await this.#save()
      return results
    })
  }

  transaction<T>(work: TransactionWork<T>, admission?: AdmissionScope): Promise<T> {
    return this._zenqoTransaction(work, true, admission)
  }

  _zenqoLiveSubscriptionTransaction<T>(work: TransactionWork<T>): Promise<T> {
    return this._zenqoTransaction(work, false)
  }

  _zenqoReplayableRequestTransaction<T>(work: TransactionWork<T>, admission?: AdmissionScope): Promise<T> {
    return this._zenqoTransaction(work, false, admission)
  }

  async _zenqoTransaction<T>(work: TransactionWork<T>, forceCommit: boolean, admission?: AdmissionScope): Promise<T> {
    await this._checkReady()
    return this._runBegunTransaction(
      async () => {
        const { handle, durable, end } = openTransaction(this.#statements, this.listen.bind(this))
        try {
          const result = await work(handle)
          if (handle.closed) return result
          end()
          await this._commit(forceCommit || durable())
          return result
        } catch (error) {
          if (!handle.closed) {
            end()
            await this.#statements.exec('ROLLBACK').catch(() => {})
          }
          throw error
        }
      },
      { admission, isUrgent: forceCommit },
    )
  }

  /** Begins a transaction for `work`, which has to commit it or roll it back. */
  protected _runBegunTransaction<T>(work: () => Promise<T>, { admission, isUrgent }: BeginOptions): Promise<T> {
    return this._runExclusiveTransaction(async () => {
      await this._begin(admission)
      return work()
    }, isUrgent)
  }

  async _begin(admission?: AdmissionScope): Promise<void> {
    this._checkDurability()
    await this.#statements.exec('BEGIN')
    try {
      if (admission) await this.#checkAdmission(admission)
    } catch (error) {
      await this.#statements.exec('ROLLBACK').catch(() => {})
      throw error
    }
  }

  /** A transaction in which a statement failed unnoticed can't be committed: the database rolls it back and says so only here. */
  async _commit(isDurable: boolean): Promise<void> {
    const [result] = await this.#statements.exec('COMMIT')
    if (result?.command === 'ROLLBACK') throw new Error('A statement of the transaction failed, so nothing was saved')
    if (isDurable) await this.#save()
    else this._checkDurability()
  }

  runExclusive<T>(work: () => Promise<T>): Promise<T> {
    return this._runExclusiveQuery(work)
  }

  describeParameters(sql: string): Promise<number[]> {
    return describeParameters(this, sql)
  }

  /** Reads the array types again, for those that were made since. */
  _initArrayTypes(): Promise<void> {
    return readArrayTypes(this, this.#statements)
  }

  async listen(channel: string, callback: NotificationCallback, transaction?: EngineTransaction): Promise<Unlisten> {
    this.listeners.add(channel, callback)
    try {
      await (transaction ?? this).exec(`LISTEN ${channel}`)
    } catch (error) {
      this.listeners.remove(channel, callback)
      throw error
    }
    return () => this.unlisten(channel, callback)
  }

  /**
   * Sends no UNLISTEN: all windows share the backend's connection, so others may still need the channel. There are no
   * more channels than tables.
   */
  async unlisten(channel: string, callback?: NotificationCallback): Promise<void> {
    this.listeners.remove(channel, callback)
  }

  onNotification(callback: (channel: string, payload: string) => void): Stop {
    return this.listeners.addForAll(callback)
  }

  _checkDurability(): void {
    if (this.#persistenceFailure) throw this.#persistenceFailure
  }

  /** The first failure counts. Only an engine that opens the data again is free of it. */
  _recordDurabilityFailure(error: unknown): void {
    if (this.#persistenceFailure) return
    this.#persistenceFailure = new PersistenceFailure(error)
    this.notifyOfFailure(this.#persistenceFailure)
  }

  onFailure(callback: (failure: Error) => void): Stop {
    this.#failureCallbacks.add(callback)
    return () => this.#failureCallbacks.delete(callback)
  }

  protected notifyOfFailure(failure: Error): void {
    for (const callback of this.#failureCallbacks) callback(failure)
  }

  async #save(): Promise<void> {
    try {
      await this.syncToFs(true)
      this._checkDurability()
    } catch (error) {
      this._recordDurabilityFailure(error)
      throw error
    }
  }

  async #checkAdmission({ userId, workspaceId }: AdmissionScope): Promise<void> {
    const { rows } = await this.#statements.query(
      'SELECT 1 FROM _sync_revocations WHERE user_id = $1::uuid AND workspace_id = $2::uuid LIMIT 1',
      [userId, workspaceId],
      // Every read pays for this, and known types save it a question to the backend.
      { paramTypes: [types.UUID, types.UUID] },
    )
    if (rows.length > 0) {
      throw Object.assign(new Error('Workspace access has been revoked'), { code: 'LOCAL_DB_SCOPE_REVOKED' })
    }
  }
}

function withNumberedParameters(strings: TemplateStringsArray): string {
  return strings.reduce((sql, text, i) => `${sql}$${i}${text}`)
}
