import type { PGlite } from '@electric-sql/pglite'
import { quoteIdentifier } from '@zenqo/local-db/engine/statements/quote-identifier.ts'
import type { TableRows } from './table-rows.ts'

/** In one statement: the database keeps whatever memory it has needed once. */
const MAX_ROWS = 1000

/** What a row leaves out gets the column's default. */
export async function insertRows(database: Pick<PGlite, 'query'>, { table, rows }: TableRows): Promise<void> {
  for (const [columns, alike] of groupByColumns(rows)) {
    const list = columns.map(quoteIdentifier).join(', ')
    for (let first = 0; first < alike.length; first += MAX_ROWS) {
      await database.query(
        `INSERT INTO ${quoteIdentifier(table)} (${list})
         SELECT ${list} FROM json_populate_recordset(NULL::${quoteIdentifier(table)}, $1)`,
        [JSON.stringify(alike.slice(first, first + MAX_ROWS))],
      )
    }
  }
}

function groupByColumns(rows: readonly object[]) {
  const groups = new Map<string, [columns: string[], rows: object[]]>()
  for (const row of rows) {
    const columns = Object.keys(row)
    const key = columns.join()
    if (!groups.has(key)) groups.set(key, [columns, []])
    groups.get(key)![1].push(row)
  }
  return groups.values()
}
