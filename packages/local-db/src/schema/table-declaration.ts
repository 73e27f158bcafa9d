/** The server's tables as data. The mirror, the delivery contracts and the stand-in server derive theirs from it. */
export interface TableDeclaration<Columns extends ColumnDeclarations = ColumnDeclarations> {
  name: string
  /** In the order of the table's columns. A column's SQL name is its key in snake case. */
  columns: Columns
  primaryKey?: readonly string[]
  uniques?: readonly { columns: readonly string[]; name?: string }[]
  foreignKeys?: readonly ForeignKey[]
  checks?: readonly { name: string; condition: string }[]
  indexes?: readonly IndexDeclaration[]
}
export type ColumnDeclarations = Readonly<Record<string, ColumnDeclaration>>

export interface ColumnDeclaration extends ColumnOptions {
  type: ColumnType
}

export interface ColumnOptions {
  primaryKey?: true
  notNull?: true
  unique?: true | { name: string }
  default?: ColumnDefault
  references?: { table: string; column: string; onDelete: OnDelete }
  /** SQL of a stored column that the server computes. */
  generatedAs?: string
}
export type OnDelete = 'cascade' | 'set null'

export type ColumnType =
  | { kind: PlainKind }
  | { kind: 'varchar' | 'char'; length?: number }
  /** The values are for writers; the database takes any text. */
  | { kind: 'text'; values?: readonly string[] }
  | { kind: 'numeric'; precision?: number; scale?: number }
  | { kind: 'timestamp'; withTimeZone: boolean; precision?: number }
  | { kind: 'enum'; enum: EnumType }
  | { kind: 'array'; element: ColumnType }
export type PlainKind =
  | 'uuid'
  | 'boolean'
  | 'integer'
  | 'smallint'
  | 'bigint'
  | 'serial'
  | 'bigserial'
  | 'real'
  | 'double precision'
  | 'date'
  | 'time'
  | 'json'
  | 'jsonb'
  // Types that the mirror's engine lacks: such columns stay on the server.
  | 'bytea'
  | 'interval'
  | 'vector1536'

export interface EnumType {
  name: string
  values: readonly string[]
}

/** Text, numbers and booleans stand for themselves. */
export type ColumnDefault = string | number | bigint | boolean | { sql: string } | { json: unknown }

export interface ForeignKey {
  columns: readonly string[]
  references: { table: string; columns: readonly string[] }
  name?: string
  onDelete?: OnDelete
}

export interface IndexDeclaration {
  /** SQL names of columns, or expressions. */
  on: readonly (string | { column: string; order: 'desc' } | { expression: string; order?: 'desc' })[]
  name?: string
  unique?: true
  where?: string
}

export const NOW = { sql: 'now()' }
/** The moment of the write itself, so that several rows of one transaction keep their order. */
export const CLOCK = { sql: 'clock_timestamp()' }
export const RANDOM_UUID = { sql: 'gen_random_uuid()' }

const plain =
  <Kind extends PlainKind>(kind: Kind) =>
  <const Options extends ColumnOptions>(options?: Options) =>
    ({ type: { kind }, ...options }) as { type: { kind: Kind } } & Options

export const uuid = plain('uuid')
export const boolean = plain('boolean')
export const integer = plain('integer')
export const smallint = plain('smallint')
export const bigint = plain('bigint')
export const serial = plain('serial')
export const bigserial = plain('bigserial')
export const real = plain('real')
export const doublePrecision = plain('double precision')
export const date = plain('date')
export const time = plain('time')
export const json = plain('json')
export const jsonb = plain('jsonb')
export const bytea = plain('bytea')
export const interval = plain('interval')
export const vector1536 = plain('vector1536')

export const varchar = <const Options extends ColumnOptions>(length: number, options?: Options) =>
  ({ type: { kind: 'varchar' as const, length }, ...options }) as {
    type: { kind: 'varchar'; length: number }
  } & Options

export const char = <const Options extends ColumnOptions>(length: number, options?: Options) =>
  ({ type: { kind: 'char' as const, length }, ...options }) as { type: { kind: 'char'; length: number } } & Options

export const text = <const Options extends ColumnOptions & { values?: readonly string[] }>(options?: Options) => {
  const { values, ...rest } = options ?? ({} as Options)
  return { type: { kind: 'text' as const, ...(values && { values }) }, ...rest } as {
    type: { kind: 'text'; values?: Options['values'] }
  } & Omit<Options, 'values'>
}

export const numeric = <const Options extends ColumnOptions>(precision: number, scale: number, options?: Options) =>
  ({ type: { kind: 'numeric' as const, precision, scale }, ...options }) as {
    type: { kind: 'numeric'; precision: number; scale: number }
  } & Options

/** With time zone, as every time of this schema. */
export const timestamp = <const Options extends ColumnOptions>(options?: Options) =>
  ({ type: { kind: 'timestamp' as const, withTimeZone: true }, ...options }) as {
    type: { kind: 'timestamp'; withTimeZone: true }
  } & Options

export const enumOf = <const Options extends ColumnOptions>(type: EnumType, options?: Options) =>
  ({ type: { kind: 'enum' as const, enum: type }, ...options }) as { type: { kind: 'enum'; enum: EnumType } } & Options

export const arrayOf = <const Options extends ColumnOptions>(element: { type: ColumnType }, options?: Options) =>
  ({ type: { kind: 'array' as const, element: element.type }, ...options }) as {
    type: { kind: 'array'; element: ColumnType }
  } & Options

export const toTable = (table: string, onDelete: OnDelete, column = 'id') => ({ table, column, onDelete })

export function defineTable<const Columns extends ColumnDeclarations>(
  name: string,
  columns: Columns,
  constraints: Omit<TableDeclaration, 'name' | 'columns'> = {},
): TableDeclaration<Columns> {
  return { name, columns, ...constraints }
}

export const sqlName = (key: string) => key.replace(/[A-Z]/g, letter => `_${letter.toLowerCase()}`)
