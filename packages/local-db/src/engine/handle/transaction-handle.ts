import type { EngineTransaction } from '../engine.ts'
import type { LocalDbTransaction, LocalRows } from '../local-db.ts'

/** An open transaction of the engine as a handle on the database. */
export function createTransactionHandle(transaction: EngineTransaction): LocalDbTransaction {
  return {
    query: (sql, params) => queryRows(transaction, sql, params),
    async exec(sql, params = []) {
      await (params.length > 0 ? transaction.query(sql, params) : transaction.exec(sql))
    },
    transaction: refuseNesting,
    replayableTransaction: refuseNesting,
    live: createInertLive(),
    async close() {},
  }
}

export async function queryRows<R>(
  runner: Pick<EngineTransaction, 'query'>,
  ...query: Parameters<EngineTransaction['query']>
): Promise<LocalRows<R>> {
  const { rows } = await runner.query<R>(...query)
  return { rows, rowCount: rows.length }
}

async function refuseNesting(): Promise<never> {
  throw new Error('nested transactions not supported')
}

/** A live query made inside a transaction would have to wait for that transaction's end. */
const createInertLive = (): LocalDbTransaction['live'] => ({
  query: async () => ({ refresh: async () => {}, unsubscribe: async () => {} }),
})
