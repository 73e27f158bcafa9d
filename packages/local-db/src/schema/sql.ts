import { quoteIdentifier } from '../engine/statements/quote-identifier.ts'
import type { ColumnName, TableDeclaration } from './table-declaration.ts'
import type { RowOf } from './table-row.ts'

/** A query, or a piece of one, whose values stay apart from its text. `Row` is what it selects. */
export class Sql<Row = unknown> {
  declare readonly row: Row
  readonly texts: readonly string[]
  readonly values: readonly unknown[]

  constructor(texts: readonly string[], values: readonly unknown[]) {
    this.texts = texts
    this.values = values
  }
}

/** The row type of a query or a column list. */
export type SelectedRow<Query extends Sql> = Query['row']

/** Every interpolated value becomes a parameter, except other `sql` pieces, which are spliced in. */
export const sql = <Row = unknown>(texts: TemplateStringsArray, ...values: unknown[]) => new Sql<Row>(texts, values)

/** SQL text that the code itself wrote. Never pass it anything that came from outside. */
export const sqlText = (text: string) => new Sql([text], [])

/** A column list for SELECT, checked against the table and carrying the row type of those columns. */
export function columnsOf<Table extends TableDeclaration, const Name extends ColumnName<Table['columns']>>(
  table: Table,
  names: readonly Name[],
  alias = table.name,
): Sql<Pick<RowOf<Table>, Name>> {
  return new Sql([names.map(name => `${quoteIdentifier(alias)}.${quoteIdentifier(name)}`).join(', ')], [])
}

/** Numbers the parameters. */
export function compileSql(query: Sql): { sql: string; params: unknown[] } {
  const params: unknown[] = []
  const renderValue = (value: unknown) => (value instanceof Sql ? render(value) : `$${params.push(value)}`)
  const render = ({ texts, values }: Sql): string =>
    texts.map((text, index) => (index < values.length ? text + renderValue(values[index]) : text)).join('')
  return { sql: render(query), params }
}
