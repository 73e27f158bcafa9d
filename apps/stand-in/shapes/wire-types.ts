/*
 * Translates the SQL types in a table's contract into the short type names that the client parses
 * by.
 */
import { contractOf } from '@zenqo/local-db/replication/slices/contract-of.ts'

const SHORT_NAMES: Readonly<Record<string, string>> = {
  boolean: 'bool',
  integer: 'int4',
  bigint: 'int8',
  real: 'float4',
  'timestamp with time zone': 'timestamptz',
}

/** By column: how the client has to read the texts that travel. */
export function wireTypes(table: string, columns: readonly string[]) {
  const { columnTypes } = contractOf(table)
  return Object.fromEntries(
    columns.map(column => {
      const sql = columnTypes[column]!
      // Drops a length or array suffix: 'varchar(20)' becomes 'varchar', and 'text[]' becomes
      // 'text' with `dims` 1.
      const name = sql.replace(/\(.*|\[\]/, '')
      return [column, { type: SHORT_NAMES[name] ?? name, ...(sql.endsWith('[]') && { dims: 1 }) }]
    }),
  )
}
