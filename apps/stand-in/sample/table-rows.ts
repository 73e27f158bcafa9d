import type { TableDeclaration } from '@zenqo/local-db/schema/table-declaration.ts'
import type { NewRowOf } from '@zenqo/local-db/schema/table-row.ts'

/** Rows to insert, by the columns' SQL names. */
export interface TableRows {
  table: string
  rows: readonly object[]
}

export const rowsOf = <Table extends TableDeclaration>(table: Table, rows: readonly NewRowOf<Table>[]): TableRows => ({
  table: table.name,
  rows,
})
