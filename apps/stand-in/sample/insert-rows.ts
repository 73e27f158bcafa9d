import type { PGlite } from '@electric-sql/pglite'
import { quoteIdentifier } from '@zenqo/local-db/engine/statements/quote-identifier.ts'
import type { TableRows } from './table-rows.ts'

/** What a row leaves out gets the column's default. */
export async function insertRows(database: Pick<PGlite, 'query'>, { table, rows }: TableRows): Promise<void> {
  for (const [columns, alike] of groupByColumns(rows)) {
    const list = columns.map(quoteIdentifier).join(', ')
    await database.query(
      `INSERT INTO ${quoteIdentifier(table)} (${list})
       SELECT ${list} FROM jsonb_populate_recordset(NULL::${quoteIdentifier(table)}, $1)`,
      [JSON.stringify(alike)],
    )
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
