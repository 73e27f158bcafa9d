import type { Transaction } from '@electric-sql/pglite'

/** One line for each change of a client's that this server has decided on, in the transaction that makes it. */
export const JOURNAL_SQL = `
  CREATE TABLE _journal (
    number bigserial PRIMARY KEY, key text NOT NULL, operation text NOT NULL, status int NOT NULL, body jsonb NOT NULL
  );
  CREATE INDEX ON _journal (key);`

export interface Decision {
  status: number
  body: { data?: unknown; code?: string; message?: string }
}

/** What the server answered when the change came for the first time. */
export async function readDecision(transaction: Transaction, key: string): Promise<Decision | null> {
  const { rows } = await transaction.query<Decision>('SELECT status, body FROM _journal WHERE key = $1', [key])
  return rows[0] ?? null
}

export async function noteDecision(transaction: Transaction, key: string, operation: string, decision: Decision) {
  await transaction.query('INSERT INTO _journal (key, operation, status, body) VALUES ($1, $2, $3, $4)', [
    key,
    operation,
    decision.status,
    JSON.stringify(decision.body),
  ])
}
