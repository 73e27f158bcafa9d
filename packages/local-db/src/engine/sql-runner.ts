/** A transaction, on the engine itself or on an opened database: its opener commits it. */
export interface SqlRunner {
  query<R>(sql: string, params?: readonly unknown[]): Promise<{ rows: R[] }>
  /** Runs a script of any number of statements. */
  exec(sql: string): Promise<unknown>
}
