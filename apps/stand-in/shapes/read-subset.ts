/*
 * Reads a slice by joining the subset's condition with the account's own bindings in one query,
 * and returns the columns as texts.
 */
import type { PGlite } from '@electric-sql/pglite'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { quoteIdentifier } from '@zenqo/local-db/engine/statements/quote-identifier.ts'
import { scopeBindings } from '@zenqo/local-db/replication/slices/account-rows.ts'
import type { AcquisitionSubset } from '@zenqo/local-db/replication/slices/acquisition.ts'
import { type RowTexts, textColumns } from '../database/captured-changes.ts'

/** The account's rows in a slice. The subset's texts must have been accepted. */
export async function readSubset(
  database: Pick<PGlite, 'query'>,
  table: string,
  columns: readonly string[],
  { where = 'true', params = {}, orderBy, limit }: AcquisitionSubset,
  scope: AccountScope,
): Promise<RowTexts[]> {
  const values = Object.values(params)
  const bindings = scopeBindings(table, scope)
  // The placeholders go on behind the subset's parameters: after two of those, the first binding
  // is $3. The value list below must keep this order.
  const own = bindings.map(({ column }, i) => `${quoteIdentifier(column)} = $${values.length + i + 1}`)
  // The parentheses keep an OR inside `where` from reaching past the account's conditions. The
  // outer query orders again because a subquery's order is not guaranteed to last.
  const { rows } = await database.query<RowTexts>(
    `SELECT ${textColumns(table, columns)}
     FROM (SELECT * FROM ${quoteIdentifier(table)} WHERE ${own.join(' AND ')} AND (${where})
       ORDER BY ${orderBy} LIMIT ${limit}) AS slice
     ORDER BY ${orderBy}`,
    [...values, ...bindings.map(({ value }) => value)],
  )
  return rows
}
