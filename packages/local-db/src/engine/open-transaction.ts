import type { EngineTransaction, NotificationCallback, StatementRunner, Unlisten } from './engine.ts'

export interface OpenTransaction {
  /** What the callback gets. */
  handle: EngineTransaction
  /** Whether the callback asked for a commit that waits until it is stored. */
  durable(): boolean
  /** From now on the handle refuses everything. */
  end(): void
}

/** The handle on a transaction that has begun and that runs its statements on `statements`. */
export function openTransaction(
  statements: StatementRunner,
  listen: (channel: string, callback: NotificationCallback, transaction: EngineTransaction) => Promise<Unlisten>,
): OpenTransaction {
  let closed = false
  let durable = false
  const handle: EngineTransaction = {
    async query(sql, params, options) {
      assertOpen()
      return statements.query(sql, params, options)
    },
    async sql(strings, ...values) {
      assertOpen()
      return statements.sql(strings, ...values)
    },
    async exec(sql, options) {
      assertOpen()
      return statements.exec(sql, options)
    },
    async queryRaw(sql, params, options) {
      assertOpen()
      return statements.queryRaw(sql, params, options)
    },
    async rollback() {
      assertOpen()
      await statements.exec('ROLLBACK')
      closed = true
    },
    async listen(channel, callback) {
      assertOpen()
      return listen(channel, callback, handle)
    },
    get closed() {
      return closed
    },
    _zenqoRequireDurableCommit() {
      durable = true
    },
  }
  function assertOpen() {
    if (closed) throw new Error('Transaction is closed')
  }
  return { handle, durable: () => durable, end: () => void (closed = true) }
}
