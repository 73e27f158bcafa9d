import { asError } from '../../engine/as-error.ts'
import type { SqlRunner } from '../../engine/sql-runner.ts'

interface RefusedRow<T> {
  row: T
  error: Error
}

/**
 * Runs `work` over all the rows but those that the database refuses, and returns these. One of them fails the whole
 * statement, so what fails is halved until that row stands alone.
 */
export async function leaveOutRefused<T>(
  transaction: SqlRunner,
  rows: readonly T[],
  work: (rows: readonly T[]) => Promise<void>,
): Promise<RefusedRow<T>[]> {
  const refused: RefusedRow<T>[] = []
  const waiting = rows.length > 0 ? [rows] : []
  for (let some = waiting.pop(); some; some = waiting.pop()) {
    await transaction.exec('SAVEPOINT delivered')
    try {
      await work(some)
    } catch (error) {
      if (!isAboutRow(error)) throw error
      await transaction.exec('ROLLBACK TO delivered')
      const half = Math.ceil(some.length / 2)
      if (some.length > 1) waiting.push(some.slice(half), some.slice(0, half))
      else refused.push({ row: some[0]!, error: asError(error) })
    }
    await transaction.exec('RELEASE delivered')
  }
  return refused
}

/**
 * A value that its column can't hold, a broken constraint, or a text too long for an index. After anything else, such as
 * a full disk, good rows would be left out too.
 */
const isAboutRow = (error: unknown) => /^(22...|23...|54000)$/.test(String(Object(error).code))
