import type { ColumnDeclaration, ColumnType, TableDeclaration } from './table-declaration.ts'

/** A table's row as the database engine gives it, by the columns' SQL names. */
export type RowOf<Table extends TableDeclaration> = {
  -readonly [Name in keyof Table['columns']]: Cell<Table['columns'][Name]>
}

/** A row to insert: what has a default or may be null can be left out, and times may be ISO text. */
export type NewRowOf<Table extends TableDeclaration> = {
  -readonly [Name in keyof Table['columns'] as Table['columns'][Name] extends Required ? Name : never]: NewCell<
    Table['columns'][Name]
  >
} & {
  -readonly [
    Name in keyof Table['columns'] as Table['columns'][Name] extends Required | Computed ? never : Name
  ]?: NewCell<Table['columns'][Name]>
}

type Cell<Column extends ColumnDeclaration> = Value<Column['type']> | (Column extends NeverNull ? never : null)
type NewCell<Column extends ColumnDeclaration> =
  | Cell<Column>
  | (Column['type'] extends { kind: 'timestamp' | 'date' } ? string : never)

type NeverNull = { notNull: true } | { primaryKey: true }
type Computed = { generatedAs: string }
type Required = NeverNull & { default?: never; type: { kind: Exclude<ColumnType['kind'], 'serial' | 'bigserial'> } }

type Value<Type extends ColumnType> = Type extends { kind: 'text'; values: readonly (infer Text)[] }
  ? Text
  : Type extends { kind: 'enum'; enum: { values: readonly (infer Text)[] } }
    ? Text
    : Type extends { kind: 'array'; element: infer Element extends ColumnType }
      ? Value<Element>[]
      : ValueByKind[Exclude<Type['kind'], 'array' | 'enum'>]

interface ValueByKind {
  uuid: string
  varchar: string
  char: string
  text: string
  boolean: boolean
  integer: number
  smallint: number
  bigint: number
  serial: number
  bigserial: number
  real: number
  'double precision': number
  /** Decimal text, exact to the last digit. */
  numeric: string
  timestamp: Date
  date: Date
  time: string
  interval: string
  json: unknown
  jsonb: unknown
  bytea: Uint8Array
  vector1536: string
}
