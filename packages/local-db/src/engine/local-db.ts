import type { Stop } from '@zenqo/contracts/time.ts'
import type { AdmissionFence } from './admission/admission-fence.ts'
import type { Row } from './engine.ts'
import type { LiveQuerySession } from './live/live-query-session.ts'

/** The local database as the rest of the application sees it. */
export interface LocalDb {
  query<R = Row>(sql: string, params?: readonly unknown[]): Promise<LocalRows<R>>
  /** One statement with its parameters, or without any a script. */
  exec(sql: string, params?: readonly unknown[]): Promise<void>
  /** Resolves once what `work` did is stored; when `work` fails, nothing of it stays. Use only the handle it gets. */
  transaction<T>(work: (transaction: LocalDbTransaction) => Promise<T>): Promise<T>
  /** As `transaction`, but doesn't wait for storage: for what can be fetched again. Needs an admission. */
  replayableTransaction<T>(work: (transaction: LocalDbTransaction) => Promise<T>): Promise<T>
  live: Pick<LiveQuerySession, 'query'>
  close(): Promise<void>
  /** Fires when another worker takes the database over: replayable transactions that were not stored yet are lost. */
  onOwnerChange?(callback: () => void): Stop
  /** Fires when the database can't be used any more, though nobody closed it. What is stored can be opened again. */
  onFailure?(callback: (failure: Error) => void): Stop
  /** Guards the handle, when it was opened for a workspace. */
  admission?: AdmissionFence
  /** Of a guarded handle: whether a query has any row. It shows nobody's data, and so answers without access too. */
  findsAny?(sql: string): Promise<boolean>
}

export interface LocalRows<R = Row> {
  rows: R[]
  /** How many rows came back, not how many a statement changed. */
  rowCount: number
}

/**
 * The database inside one transaction, for code that can work with either. It takes no further transaction, its live
 * queries never call back, and closing it does nothing.
 */
export type LocalDbTransaction = LocalDb
