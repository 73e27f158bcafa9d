/*
 * Turns table declarations into the statements that build the server's database. Enums come first
 * because columns use them as types, and functions come before the indexes whose expressions may
 * call them. The helpers only return text; they run nothing and share no state. Names are quoted
 * on the way, but check conditions, index expressions and function bodies go in exactly as
 * declared. Tables are created without IF NOT EXISTS, so running the result twice fails on the
 * tables that are already there.
 */
import { quoteIdentifier } from '../engine/statements/quote-identifier.ts'
import { createEnumSql, defaultSql, enumOfType, typeSql } from './column-sql.ts'
import { SERVER_TABLES } from './server-tables.ts'
import type {
  ColumnDeclaration,
  EnumType,
  ForeignKey,
  IndexDeclaration,
  OnDelete,
  TableDeclaration,
  UniqueDeclaration,
} from './table-declaration.ts'

/** The SQL that creates the server's tables in an empty database, in order. The embedded engine has no vector type, so it leaves those columns out. */
export function generateServerSchema(tables: readonly TableDeclaration[] = SERVER_TABLES): readonly string[] {
  // Keyed by name, so an enum that several tables use is created once. If two declarations share a
  // name, the later one's values win without an error.
  const enums = new Map<string, EnumType>()
  for (const { columns } of tables) {
    for (const column of Object.values(columns)) {
      const type = enumOfType(column.type)
      if (type) enums.set(type.name, type)
    }
  }
  return [
    ...[...enums.values()].map(createEnumSql),
    ...tables.map(createTable),
    ...tables.flatMap(table => table.functions ?? []),
    ...tables.flatMap(({ name, indexes = [] }) => indexes.map(index => createIndex(name, index))),
    // Last, because tables point to each other in circles.
    ...tables.flatMap(table => foreignKeysOf(table).map(key => addForeignKey(table.name, key))),
  ]
}

function createTable({ name, columns, primaryKey, uniques = [], checks = [] }: TableDeclaration) {
  // The filter covers column lines only; keys, uniques and checks are written as declared.
  const parts = [
    ...Object.entries(columns)
      .filter(([, column]) => column.type.kind !== 'vector1536')
      .map(columnLine),
    ...(primaryKey ? [`PRIMARY KEY ${columnList(primaryKey)}`] : []),
    ...uniques.map(uniqueLine),
    ...checks.map(check => `${constraintName(check.name)}CHECK (${check.condition})`),
  ]
  return `CREATE TABLE ${quoteIdentifier(name)} (\n  ${parts.join(',\n  ')}\n);`
}

function columnLine([name, column]: [string, ColumnDeclaration]) {
  // An array's default that has no SQL form is the empty list.
  const value = defaultSql(column) ?? (column.type.kind === 'array' && column.default ? "'{}'" : undefined)
  // The array follows the order of the finished line, and absent clauses drop out in the filter.
  // Unlike in the mirror, NOT NULL stays wherever it is declared.
  return [
    quoteIdentifier(name),
    typeSql(column.type),
    column.primaryKey && 'PRIMARY KEY',
    column.notNull && 'NOT NULL',
    column.unique && 'UNIQUE',
    value && `DEFAULT ${value}`,
    column.generatedAs && `GENERATED ALWAYS AS (${column.generatedAs}) STORED`,
  ]
    .filter(Boolean)
    .join(' ')
}

function uniqueLine(unique: UniqueDeclaration) {
  // A plain array has no `on` key, so this tells the named form from a bare column list.
  return 'on' in unique
    ? `${constraintName(unique.name)}UNIQUE ${columnList(unique.on)}`
    : `UNIQUE ${columnList(unique)}`
}

function createIndex(table: string, index: IndexDeclaration) {
  const { name, on, unique, where } = 'on' in index ? index : { on: index }
  // An expression gets its own parentheses, as PostgreSQL requires: `lower(name)` ends up as
  // `((lower(name)))` less one pair, that is `(lower(name))` inside the list's own.
  const parts = on.map(part => {
    if (typeof part === 'string') return quoteIdentifier(part)
    return 'column' in part ? `${quoteIdentifier(part.column)} DESC` : `(${part.expression})`
  })
  const create = unique ? 'CREATE UNIQUE INDEX' : 'CREATE INDEX'
  // Without a name PostgreSQL chooses one itself.
  const indexName = name ? ` ${quoteIdentifier(name)}` : ''
  const condition = where ? ` WHERE ${where}` : ''
  return `${create}${indexName} ON ${quoteIdentifier(table)} (${parts.join(', ')})${condition};`
}

function foreignKeysOf({ columns, foreignKeys = [] }: TableDeclaration): readonly ForeignKey[] {
  // A reference on a column becomes a nameless one-column key, so that both kinds share one
  // renderer.
  const ofColumns = Object.entries(columns).flatMap(([name, { references }]) =>
    references
      ? [
          {
            columns: [name],
            references: { table: references.table, columns: [references.column] },
            onDelete: references.onDelete,
          },
        ]
      : [],
  )
  return [...ofColumns, ...foreignKeys]
}

function addForeignKey(table: string, { name, columns, references, onDelete }: ForeignKey) {
  return `ALTER TABLE ${quoteIdentifier(table)} ADD ${constraintName(name)}FOREIGN KEY ${columnList(columns)} REFERENCES ${quoteIdentifier(references.table)} ${columnList(references.columns)} ON DELETE ${onDeleteSql(onDelete)};`
}

/**
 * 'cascade' becomes CASCADE, while `{ setNull: ['owner_id'] }` becomes SET NULL ("owner_id") and
 * leaves the key's other columns as they are.
 */
const onDeleteSql = (onDelete: OnDelete | { setNull: readonly string[] }) =>
  typeof onDelete === 'string' ? onDelete.toUpperCase() : `SET NULL ${columnList(onDelete.setNull)}`

/**
 * The trailing space is part of the result, so callers add the next keyword directly.
 */
const constraintName = (name: string | undefined) => (name ? `CONSTRAINT ${quoteIdentifier(name)} ` : '')
const columnList = (columns: readonly string[]) => `(${columns.map(quoteIdentifier).join(', ')})`
