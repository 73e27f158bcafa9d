import { quoteIdentifier } from '../engine/statements/quote-identifier.ts'
import { createEnumSql, defaultSql, enumOfType, typeSql } from './column-sql.ts'
import type { LocalIndexPart, LocalIndexSpec, ReplicationPolicy } from './replication-policy.ts'
import { DELIVERY_REPLICATION_POLICIES } from './replication-registry.ts'
import { fnv1a32 } from './schema-hash.ts'
import type { ColumnDeclaration, ColumnType, EnumType } from './table-declaration.ts'

/** The SQL that creates a mirror. The texts are stored in it and compared later, so they must stay what they are. */
export interface MirrorSchema {
  enums: readonly EnumType[]
  tableNames: readonly string[]
  /** By table name. */
  tableManifest: Readonly<Record<string, string>>
  enumStatements: readonly string[]
  tableStatements: readonly string[]
  functionStatements: readonly string[]
  /** By index name. */
  indexManifest: Readonly<Record<string, string>>
  /** All of them, in the order in which an empty store takes them. */
  all: readonly string[]
}

export function generateReplicatedSchema(
  policies: readonly ReplicationPolicy[] = Object.values(DELIVERY_REPLICATION_POLICIES),
): MirrorSchema {
  const enums = new Map<string, EnumType>()
  const tableManifest: Record<string, string> = {}
  for (const policy of policies) {
    const { name, columns } = policy.table
    const kept = Object.entries(columns).filter(([column]) => !policy.localExcludedColumns.includes(column))
    tableManifest[name] = renderTable(name, kept, policy.payloadColumns)
    for (const [, column] of kept) {
      const type = enumOfType(column.type)
      if (type) enums.set(type.name, { name: type.name, values: type.values })
    }
  }
  const enumStatements = [...enums.values()].map(createEnumSql)
  const tableStatements = Object.values(tableManifest)
  const functionStatements = [...new Set(policies.flatMap(policy => policy.localFunctions))]
  const indexManifest = Object.fromEntries(
    policies.flatMap(({ table, localIndexes }) => localIndexes.map(index => renderLocalIndex(table.name, index))),
  )
  return {
    enums: [...enums.values()],
    tableNames: Object.keys(tableManifest),
    tableManifest,
    enumStatements,
    tableStatements,
    functionStatements,
    indexManifest,
    all: [...enumStatements, ...tableStatements, ...functionStatements, ...Object.values(indexManifest)],
  }
}

function renderTable(name: string, columns: [string, ColumnDeclaration][], payloadColumns: readonly string[]) {
  const lines = columns.map(([column, declaration]) =>
    renderColumn(column, declaration, payloadColumns.includes(column)),
  )
  return `CREATE TABLE IF NOT EXISTS ${quoteIdentifier(name)} (\n  ${lines.join(',\n  ')}\n);`
}

/** Only delivered columns keep NOT NULL. */
function renderColumn(name: string, column: ColumnDeclaration, isDelivered: boolean) {
  const type = mirrorType(column.type)
  if (!type) throw new Error(`unhandled column type ${column.type.kind} on column ${name} — extend generator`)
  const isCounter = column.type.kind === 'serial' || column.type.kind === 'bigserial'
  const value = isCounter ? undefined : defaultSql(column)
  return [
    quoteIdentifier(name),
    type,
    column.primaryKey && 'PRIMARY KEY',
    column.notNull && !column.primaryKey && isDelivered && 'NOT NULL',
    value && `DEFAULT ${value}`,
  ]
    .filter(Boolean)
    .join(' ')
}

function mirrorType(type: ColumnType): string | undefined {
  switch (type.kind) {
    case 'bytea':
    case 'interval':
    case 'vector1536':
      return undefined
    case 'serial':
      return 'integer'
    case 'bigserial':
      return 'bigint'
    default:
      return typeSql(type)
  }
}

function renderLocalIndex(table: string, { columns, where, using }: LocalIndexSpec): [name: string, statement: string] {
  const naming = JSON.stringify({ columns, where: where ?? null, ...(using && { using }) })
  const name = `${table}_lx_${fnv1a32(naming)}_idx`
  const method = using ? ` USING ${using.toUpperCase()}` : ''
  const parts = columns.map(renderIndexPart).join(', ')
  const condition = where ? ` WHERE ${where}` : ''
  return [
    name,
    `CREATE INDEX IF NOT EXISTS ${quoteIdentifier(name)} ON ${quoteIdentifier(table)}${method} (${parts})${condition};`,
  ]
}

function renderIndexPart(part: LocalIndexPart): string {
  if (typeof part === 'string') return quoteIdentifier(part)
  if ('name' in part) return `${quoteIdentifier(part.name)} DESC`
  const order = part.order ? ` ${part.order.toUpperCase()}` : ''
  const nulls = part.nulls ? ` NULLS ${part.nulls.toUpperCase()}` : ''
  return `(${part.expression})${order}${nulls}`
}
