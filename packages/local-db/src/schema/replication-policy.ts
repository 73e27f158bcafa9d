import type { ColumnDeclarations, ColumnName, TableDeclaration } from './table-declaration.ts'

/** How a table is delivered to the mirror, and what the mirror adds to it. */
export interface ReplicationPolicy {
  table: TableDeclaration
  /** Who gets a row: everybody in its workspace, or of those only the user whose id the column holds. */
  visibility: { kind: 'workspace' } | { kind: 'owner'; column: string }
  conflict: { kind: 'last-write-wins' } | { kind: 'commutative'; perField: Readonly<Record<string, 'set'>> }
  /** Orders the table's changes. */
  watermarkColumn: string
  payloadColumns: readonly string[]
  /** Columns that the mirror's table lacks. */
  localExcludedColumns: readonly string[]
  localIndexes: readonly LocalIndexSpec[]
  /** SQL of functions that the mirror needs before its indexes. */
  localFunctions: readonly string[]
}

/** An index that only the mirror has. Its name derives from this record, so a changed one is a new index. */
export interface LocalIndexSpec<Name = string> {
  columns: readonly LocalIndexPart<Name>[]
  where?: string
  using?: 'gin'
}
export type LocalIndexPart<Name = string> =
  | Name
  | { name: Name; order: 'desc' }
  | { expression: string; sourceColumns: readonly Name[]; order?: 'desc'; nulls?: 'last' }

export const desc = <Name extends string>(name: Name) => ({ name, order: 'desc' }) as const

interface PolicyOptions<Name extends string> {
  /** Only the user whose id this column holds gets a row. Without it the whole workspace does. */
  visibleToOwner?: Name
  conflict?: ReplicationPolicy['conflict']
  /** The time of the last change, or else that of the creation, when nothing is given. */
  watermarkColumn?: Name
  /** Columns that the mirror has too, and that are never delivered. */
  undelivered?: readonly Name[]
  localExcludedColumns?: readonly Name[]
  /** Columns that the payload lists right after another one, where the table's order is different. */
  payloadMoves?: readonly (readonly [moved: Name, after: Name])[]
  localIndexes?: readonly LocalIndexSpec<Name>[]
  localFunctions?: readonly string[]
}

export function replicate<Columns extends ColumnDeclarations>(
  table: TableDeclaration<Columns>,
  {
    visibleToOwner,
    conflict = { kind: 'last-write-wins' },
    watermarkColumn,
    undelivered = [],
    localExcludedColumns = [],
    payloadMoves = [],
    localIndexes = [],
    localFunctions = [],
  }: PolicyOptions<ColumnName<Columns>> = {},
): ReplicationPolicy {
  const withheld = new Set<string>([...undelivered, ...localExcludedColumns])
  const payloadColumns = Object.keys(table.columns).filter(name => !withheld.has(name))
  for (const [name, after] of payloadMoves) {
    payloadColumns.splice(payloadColumns.indexOf(name), 1)
    payloadColumns.splice(payloadColumns.indexOf(after) + 1, 0, name)
  }
  return {
    table,
    visibility: visibleToOwner ? { kind: 'owner', column: visibleToOwner } : { kind: 'workspace' },
    conflict,
    watermarkColumn: watermarkColumn ?? ('updated_at' in table.columns ? 'updated_at' : 'created_at'),
    payloadColumns,
    localExcludedColumns,
    localIndexes,
    localFunctions,
  }
}
