/*
 * Checks a mirror against its server, slice by slice. The coverage table says which slices the
 * mirror holds; each fresh one is turned back into a range of rows, which the same SQL reads from
 * both databases. Stale slices are counted but not compared. The result describes differences in
 * words and doesn't throw for them.
 */
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { SqlRunner } from '@zenqo/local-db/engine/sql-runner.ts'
import { acquiredRange } from '@zenqo/local-db/replication/rows/snapshot-range.ts'
import { scopeBindings } from '@zenqo/local-db/replication/slices/account-rows.ts'
import { parseAcquisition } from '@zenqo/local-db/replication/slices/acquisition.ts'
import { acquisitionReceiptSchema } from '@zenqo/local-db/replication/slices/coverage.ts'
import { tableOfKey } from '@zenqo/local-db/replication/table-key.ts'
import { type RowTexts, textColumns } from '../database/captured-changes.ts'

type Reader = Pick<SqlRunner, 'query'>

export interface ComparedSlices {
  /** How many slices the mirror calls fresh. */
  fresh: number
  stale: number
  /**
   * One line for each fresh slice that differs; empty when all of them agree.
   */
  differences: string[]
}

/** Holds every slice that the mirror calls fresh against the server's, in the delivered columns. */
export async function compareSlices(mirror: Reader, server: Reader, scope: AccountScope): Promise<ComparedSlices> {
  const { rows: saved } = await mirror.query<{
    table_name: string
    acquisition: string
    value: unknown
    fresh: boolean
  }>('SELECT table_name, acquisition, value, fresh FROM _sync_coverage ORDER BY table_name, acquisition')
  const differences: string[] = []
  const fresh = saved.filter(row => row.fresh)
  for (const { table_name, acquisition: key, value } of fresh) {
    const table = tableOfKey(table_name)
    const acquisition = parseAcquisition(key)
    const { next } = acquisitionReceiptSchema.parse(value)
    // Without an `after` in the receipt, the range gets no `through` at all.
    const through = next && 'after' in next && next.after ? { through: next.after } : {}
    const { predicate, params } = acquiredRange(table, { acquisition, contract: key, ...through })
    const bindings = scopeBindings(table, scope)
    // The account's placeholders continue after the range's own: with two `params`, the first
    // binding becomes `$3`. `values` has to keep that order.
    const own = bindings.map(({ column }, i) => `${column} = $${params.length + i + 1}`)
    // The parentheses keep an OR within the predicate from reaching past the account's conditions.
    const sql = `SELECT ${textColumns(table)} FROM ${table} WHERE ${own.join(' AND ')} AND (${predicate}) ORDER BY id`
    const values = [...params, ...bindings.map(binding => binding.value)]
    // The reads don't wait for the mirror to catch up, so a change that has reached only the
    // server counts as a difference.
    const [here, there] = await Promise.all([mirror.query<RowTexts>(sql, values), server.query<RowTexts>(sql, values)])
    const difference = findDifference(here.rows, there.rows)
    if (difference) differences.push(`${table} ${key.slice(0, 160)}: ${difference}`)
  }
  return { fresh: fresh.length, stale: saved.length - fresh.length, differences }
}

/**
 * Matches rows by id and compares them as JSON, which works because both sides select the same
 * columns in the same order. With a and b here, and a changed b and c there, c is missing, a is
 * too many and b differs.
 */
function findDifference(here: readonly RowTexts[], there: readonly RowTexts[]) {
  const mirrored = new Map(here.map(row => [row['id'], JSON.stringify(row)]))
  const missing = there.filter(row => !mirrored.has(row['id']))
  const served = new Map(there.map(row => [row['id'], JSON.stringify(row)]))
  const left = here.filter(row => !served.has(row['id']))
  // A row that the server lacks is compared with itself, so it counts as too many but not also as
  // changed.
  const changed = here.filter(row => (served.get(row['id']) ?? JSON.stringify(row)) !== JSON.stringify(row))
  if (missing.length + left.length + changed.length === 0) return null
  const [first] = [...missing, ...left, ...changed]
  return `${missing.length} rows are missing, ${left.length} are too many, ${changed.length} differ; first ${first!['id']}`
}
