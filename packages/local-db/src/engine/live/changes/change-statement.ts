import { quoteIdentifier } from '../../statements/quote-identifier.ts'

export type ChangeRow =
  | { __op__: 'RESET' }
  | {
      __op__: 'INSERT' | 'UPDATE' | 'DELETE'
      /** The key of the row before this one, null for the first. */
      __after__: unknown
      /** Of an update: the columns whose values the row carries. */
      __changed_columns__: string[]
      [column: string]: unknown
    }

/**
 * A statement that computes how one snapshot of a query's rows became another. Rows are the same when their keys are, and
 * a row also changes when another one comes to stand before it.
 */
export function changeStatement(current: string, previous: string, columns: readonly string[], keyColumn: string) {
  const key = quoteIdentifier(keyColumn)
  const compared = [...columns.filter(column => column !== keyColumn), '__after__']
  const changedValue = (column: string) =>
    column === keyColumn
      ? `coalesce(current.${key}, previous.${key}) AS ${key}`
      : `CASE WHEN ${differs(column)} THEN current.${quoteIdentifier(column)} END AS ${quoteIdentifier(column)}`
  const snapshot = (table: string) =>
    `SELECT *, row_number() OVER () AS __position, lag(${key}) OVER () AS __after__ FROM ${table}`
  return `
    WITH current AS (${snapshot(current)}), previous AS (${snapshot(previous)})
    SELECT __op__, ${[...columns, '__after__'].map(changedValue).join(', ')},
      CASE __op__ WHEN 'UPDATE' THEN names ELSE '{}' END AS __changed_columns__
    FROM current FULL JOIN previous ON current.${key} = previous.${key}
    CROSS JOIN LATERAL (
      SELECT array_remove(ARRAY[${compared.map(changedName).join(', ')}]::text[], NULL) AS names,
        CASE WHEN previous.${key} IS NULL THEN 'INSERT' WHEN current.${key} IS NULL THEN 'DELETE' ELSE 'UPDATE' END
          AS __op__
    ) AS change
    WHERE __op__ <> 'UPDATE' OR names <> '{}'
    ORDER BY array_position(ARRAY['INSERT', 'DELETE', 'UPDATE'], __op__), current.__position, previous.__position`
}

const differs = (column: string) =>
  `current.${quoteIdentifier(column)} IS DISTINCT FROM previous.${quoteIdentifier(column)}`
const changedName = (column: string) => `CASE WHEN ${differs(column)} THEN '${column.replaceAll("'", "''")}' END`
