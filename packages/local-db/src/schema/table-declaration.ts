/** The server's tables as data. The mirror, the delivery contracts and the stand-in server derive theirs from it. */
export interface TableDeclaration<Columns extends ColumnDeclarations = ColumnDeclarations> extends TableConstraints {
  name: string
  /** In the table's order, by their SQL names. */
  columns: Columns
}

/** Only the server has these; the mirror's tables have their key and the indexes of the replication policy. */
export interface TableConstraints<Name extends string = string> {
  /** For a key of several columns; a key of one column stands at the column. */
  primaryKey?: readonly Name[]
  uniques?: readonly UniqueDeclaration<Name>[]
  foreignKeys?: readonly ForeignKey<Name>[]
  checks?: readonly { name?: string; condition: string }[]
  indexes?: readonly IndexDeclaration<Name>[]
  /** SQL of functions that the indexes call. */
  functions?: readonly string[]
}

export type ColumnDeclarations = Readonly<Record<string, ColumnDeclaration>>
export type ColumnName<Columns> = Extract<keyof Columns, string>

export interface ColumnDeclaration extends ColumnOptions {
  type: ColumnType
}

export interface ColumnOptions {
  primaryKey?: true
  notNull?: true
  unique?: true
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
  // The mirror refuses these: such columns stay on the server.
  | 'bytea'
  | 'interval'
  | 'vector1536'

export interface EnumType<Value extends string = string> {
  name: string
  values: readonly Value[]
}

/** Text, numbers and booleans stand for themselves. */
export type ColumnDefault = string | number | boolean | { sql: string } | { json: unknown }

export interface ForeignKey<Name extends string = string> {
  columns: readonly Name[]
  references: { table: string; columns: readonly string[] }
  name?: string
  /** `setNull` clears the named columns alone. */
  onDelete: OnDelete | { setNull: readonly Name[] }
}

/** The columns alone, or with a name. */
export type UniqueDeclaration<Name extends string = string> = readonly Name[] | { name: string; on: readonly Name[] }

/** The columns alone, or with more to say. */
export type IndexDeclaration<Name extends string = string> =
  | readonly Name[]
  | {
      name?: string
      on: readonly (Name | { column: Name; order: 'desc' } | { expression: string })[]
      unique?: true
      where?: string
    }

export const NOW = { sql: 'now()' } as const
/** The moment of the write itself, so that several rows of one transaction keep their order. */
export const CLOCK = { sql: 'clock_timestamp()' } as const
export const RANDOM_UUID = { sql: 'gen_random_uuid()' } as const
export const EMPTY_OBJECT = { json: {} } as const
export const EMPTY_LIST = { json: [] } as const
export const NO_TEXTS = { sql: "'{}'::text[]" } as const
export const NO_UUIDS = { sql: "'{}'::uuid[]" } as const

const column = <const Type extends ColumnType, const Options extends ColumnOptions>(type: Type, options?: Options) =>
  ({ type, ...options }) as { type: Type } & Options

const plain =
  <const Kind extends PlainKind>(kind: Kind) =>
  <const Options extends ColumnOptions>(options?: Options) =>
    column({ kind }, options)

export const uuid = plain('uuid')
export const boolean = plain('boolean')
export const integer = plain('integer')
export const smallint = plain('smallint')
/** Every one of this schema fits a number exactly. */
export const bigint = plain('bigint')
export const bigserial = plain('bigserial')
export const real = plain('real')
export const doublePrecision = plain('double precision')
export const date = plain('date')
export const jsonb = plain('jsonb')
export const bytea = plain('bytea')
export const interval = plain('interval')
export const vector1536 = plain('vector1536')

export const varchar = <const Options extends ColumnOptions>(length: number, options?: Options) =>
  column({ kind: 'varchar', length }, options)

export const char = <const Options extends ColumnOptions>(length: number, options?: Options) =>
  column({ kind: 'char', length }, options)

export const text = <const Options extends ColumnOptions>(options?: Options) => column({ kind: 'text' }, options)

export const textOf = <const Value extends string, const Options extends ColumnOptions>(
  values: readonly Value[],
  options?: Options,
) => column({ kind: 'text', values }, options)

export const numeric = <const Options extends ColumnOptions>(precision: number, scale: number, options?: Options) =>
  column({ kind: 'numeric', precision, scale }, options)

/** With time zone, as every time of this schema. */
export const timestamp = <const Options extends ColumnOptions>(options?: Options) =>
  column({ kind: 'timestamp', withTimeZone: true }, options)

export const enumOf = <const Value extends string, const Options extends ColumnOptions>(
  type: EnumType<Value>,
  options?: Options,
) => column({ kind: 'enum', enum: type }, options)

export const arrayOf = <const Element extends ColumnType, const Options extends ColumnOptions>(
  element: { type: Element },
  options?: Options,
) => column({ kind: 'array', element: element.type }, options)

export const toTable = (table: string, onDelete: OnDelete, column = 'id') => ({ table, column, onDelete })

/** Whose row it is, and in which workspace. */
export const ownerColumns = {
  user_id: uuid({ notNull: true, references: toTable('profiles', 'cascade') }),
  workspace_id: uuid({ notNull: true, references: toTable('workspaces', 'cascade') }),
} as const

export function defineTable<const Columns extends ColumnDeclarations>(
  name: string,
  columns: Columns,
  constraints: TableConstraints<ColumnName<Columns>> = {},
): TableDeclaration<Columns> {
  return { name, columns, ...constraints }
}
