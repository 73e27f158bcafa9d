import { typeSql } from './column-sql.ts'
import type { ReplicationPolicy } from './replication-policy.ts'
import { DELIVERY_REPLICATION_POLICIES } from './replication-registry.ts'

/** What a delivered row of a table must be like, and whose it must be. */
export interface TableContract {
  keyColumn: string
  keyType: 'uuid' | 'bigint'
  /** Holds the admitted workspace's id, or the admitted user's. */
  scopeColumn: string
  scopeKind: 'workspace' | 'account'
  visibility: ReplicationPolicy['visibility']
  /** A delivered row has exactly these; a deletion may lack all but the key. */
  columns: readonly string[]
  /** Their SQL types. */
  columnTypes: Readonly<Record<string, string>>
  watermarkColumn: string
}

/** By table name, in the order of the mirror's tables. */
export const tableContracts: Readonly<Record<string, TableContract>> = Object.fromEntries(
  Object.entries(DELIVERY_REPLICATION_POLICIES).map(([name, policy]) => [name, contractOf(policy)]),
)

function contractOf({ table, visibility, payloadColumns, watermarkColumn }: ReplicationPolicy): TableContract {
  return {
    keyColumn: 'id',
    keyType: table.columns['id']!.type.kind === 'bigint' ? 'bigint' : 'uuid',
    ...scopeOf(table.name, payloadColumns, visibility),
    visibility,
    columns: payloadColumns,
    columnTypes: Object.fromEntries(payloadColumns.map(column => [column, typeSql(table.columns[column]!.type)])),
    watermarkColumn,
  }
}

function scopeOf(table: string, columns: readonly string[], visibility: ReplicationPolicy['visibility']) {
  if (columns.includes('workspace_id')) return { scopeColumn: 'workspace_id', scopeKind: 'workspace' } as const
  if (visibility.kind === 'owner') return { scopeColumn: visibility.column, scopeKind: 'account' } as const
  if (table === 'workspaces') return { scopeColumn: 'id', scopeKind: 'workspace' } as const
  throw new Error(`nothing binds the rows of ${table} to a scope`)
}
