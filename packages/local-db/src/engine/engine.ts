import type { Stop } from '@zenqo/contracts/time.ts'
import type { LiveViews } from './live/view-request.ts'
import type { BackendMessage } from './statements/backend-message.ts'

export type Row = Record<string, unknown>

export interface ResultSet<R = Row> {
  rows: R[]
  fields: { name: string; dataTypeID: number }[]
  /** The first word of the completion tag: "SELECT", "INSERT", "CREATE". */
  command?: string
  /** The number in the completion tag, where it has one. */
  rowCount?: number
  /** Rows that INSERT, UPDATE, DELETE, COPY and MERGE changed, up to and including this statement. */
  affectedRows: number
  /** The file that a COPY TO '/dev/blob' wrote. */
  blob?: Blob
}

export interface QueryOptions {
  /** "object" when absent: rows keyed by column name. */
  rowMode?: 'object' | 'array'
  /** From type id to a reader of the value's text form; they go before the engine's own. */
  parsers?: Record<number, (text: string) => unknown>
  serializers?: Record<number, (value: unknown) => string>
  /** Type ids of the parameters, for those that the statement leaves open. */
  paramTypes?: number[]
  /** What COPY FROM '/dev/blob' reads. */
  blob?: Blob
  onNotice?: (notice: { message?: string | undefined }) => void
  /** Fails the query when this user's access to this workspace has been revoked. */
  zenqoAdmission?: AdmissionScope
}

export interface AdmissionScope {
  userId: string
  workspaceId: string
}

/** Runs statements. */
export interface StatementRunner {
  query<R = Row>(sql: string, params?: readonly unknown[] | null, options?: QueryOptions): Promise<ResultSet<R>>
  /** Each value in the template becomes a parameter. */
  sql<R = Row>(strings: TemplateStringsArray, ...values: unknown[]): Promise<ResultSet<R>>
  /** Runs a script of any number of statements. */
  exec(sql: string, options?: QueryOptions): Promise<ResultSet[]>
  /** As `query`, but returns the backend's messages, for `readResult` of the engine that shows the rows. */
  queryRaw(sql: string, params?: readonly unknown[] | null, options?: QueryOptions): Promise<BackendMessage[]>
}

export type NotificationCallback = (payload: string) => void

/** Ends a listener; with a transaction, as part of it. */
export type Unlisten = (transaction?: EngineTransaction) => Promise<void>

export interface EngineTransaction extends StatementRunner {
  rollback(): Promise<void>
  listen(channel: string, callback: NotificationCallback): Promise<Unlisten>
  readonly closed: boolean
  /** Has the commit wait until it is stored, whatever kind of transaction this is. */
  _zenqoRequireDurableCommit(): void
}

/** The database as its callers see it: in this page, or behind the worker that all windows share. */
export interface Engine extends StatementRunner {
  readonly ready: boolean
  readonly closed: boolean
  /** Each read gives a promise of a usable engine; after an owner change it waits for the new owner. */
  readonly waitReady: Promise<void>
  /**
   * Commits, and answers once the commit is stored. Inside `work`, use the transaction alone: the engine would wait for
   * ever. Fails when the access of `admission` has been revoked.
   */
  transaction<T>(work: (transaction: EngineTransaction) => Promise<T>, admission?: AdmissionScope): Promise<T>
  /** Commits without waiting for storage: for the objects of live queries, which vanish with the connection. */
  _zenqoLiveSubscriptionTransaction<T>(work: (transaction: EngineTransaction) => Promise<T>): Promise<T>
  /** Commits without waiting for storage: for what can be fetched again. */
  _zenqoReplayableRequestTransaction<T>(
    work: (transaction: EngineTransaction) => Promise<T>,
    admission?: AdmissionScope,
  ): Promise<T>
  readResult<R = Row>(replies: BackendMessage[]): ResultSet<R>
  /** Type ids of a statement's parameters. Takes no exclusive section, so it also works beside an open transaction. */
  describeParameters(sql: string): Promise<number[]>
  /** Saves what changed. With `force` it answers once that is stored, and fails when it can't be. */
  syncToFs(force?: boolean): Promise<void>
  /** Channel names are SQL identifiers: in double quotes they keep their case. */
  listen(channel: string, callback: NotificationCallback, transaction?: EngineTransaction): Promise<Unlisten>
  unlisten(channel: string, callback?: NotificationCallback, transaction?: EngineTransaction): Promise<void>
  onNotification(callback: (channel: string, payload: string) => void): Stop
  /** Fires when the engine can't go on, though nobody closed it. Only one that opens the data again can. */
  onFailure(callback: (failure: Error) => void): Stop
  /** Only the worker's client has it: fires when another worker takes the database over. */
  onLeaderChange?(callback: () => void): Stop
  /** Only the worker's client has it: has the owner make the views of live queries. */
  remoteViews?: LiveViews
  close(): Promise<void>
}

/** Adds a namespace to an engine, and work that lives as long as the engine does. */
export interface EngineExtension<Namespace = unknown> {
  name: string
  /** `clientOnly`: the engine is a window's client of the worker. */
  setup(engine: Engine, options: unknown, clientOnly?: boolean): Promise<ExtensionParts<Namespace>>
}

export interface ExtensionParts<Namespace> {
  /** The engine shows it under the key that the extension was given with. */
  namespaceObj?: Namespace
  /** Runs once the engine is usable. */
  init?(): Promise<void>
  close?(): Promise<void>
}

export type Extensions = Record<string, EngineExtension>

/** What the extensions add to the engine, by their keys. */
export type Namespaces<E extends Extensions> = {
  [Key in keyof E]: E[Key] extends EngineExtension<infer Namespace> ? Namespace : never
}

export interface EngineOptions<E extends Extensions = Extensions> {
  /** "idb://<name>" keeps the database in the page's storage; without it, it lives in memory. */
  dataDir?: string
  extensions?: E
  /** Whether ordinary flushes run in the background. Default: false. */
  relaxedDurability?: boolean
  /** Arguments of the database's backend. */
  startParams?: string[]
}
