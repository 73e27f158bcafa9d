import type { AccountScope } from '../../engine/admission/account-scope.ts'
import type { SqlRunner } from '../../engine/sql-runner.ts'
import { quoteIdentifier } from '../../engine/statements/quote-identifier.ts'
import { scopeBindings } from '../slices/account-rows.ts'
import type { Acquisition } from '../slices/acquisition.ts'
import { contractOf } from '../slices/contract-of.ts'
import { rowIdentity } from '../slices/row-identity.ts'
import { subsetFor } from '../slices/subset.ts'
import type { RowChange } from './row-change.ts'
import { acquiredRange, snapshotRange } from './snapshot-range.ts'

/** Keys of the rows that the mirror has where the page has none. */
export async function absentRows(
  transaction: SqlRunner,
  table: string,
  acquisition: Acquisition,
  page: readonly RowChange[],
  scope: AccountScope,
): Promise<string[]> {
  if (page.length > subsetFor(table, acquisition).limit) throw new Error('Subset exceeds the acquired range')
  const { keyColumn, keyType } = contractOf(table)
  const delivered = page.map(({ value }) => rowIdentity(table, value[keyColumn]))
  if (acquisition.kind === 'ids') {
    return acquisition.ids.map(id => rowIdentity(table, id)).filter(id => !delivered.includes(id))
  }
  const { predicate, params } = acquiredRange(table, snapshotRange(table, acquisition, page))
  const bindings = scopeBindings(table, scope)
  const own = bindings.map(({ column }, i) => `${column} = $${params.length + i + 1}::uuid`)
  const { rows } = await transaction.query<{ id: string }>(
    `SELECT ${keyColumn}::text AS id FROM ${quoteIdentifier(table)}
     WHERE (${predicate}) AND ${own.join(' AND ')}
       AND ${keyColumn} <> ALL ($${params.length + bindings.length + 1}::${keyType}[])`,
    [...params, ...bindings.map(({ value }) => value), delivered],
  )
  return rows.map(({ id }) => id)
}
