/** A transaction, on the engine itself or on an opened database: whoever opened it commits it. */
export interface SqlRunner {
  query<R>(sql: string, params?: readonly unknown[]): Promise<{ rows: R[] }>
  /** Runs a script of any number of statements. */
  exec(sql: string): Promise<unknown>
}
