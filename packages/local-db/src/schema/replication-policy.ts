/** How a table is delivered to the mirror, and what the mirror adds to it. Columns go by their SQL names. */
export interface ReplicationPolicy {
  visibility: { kind: 'workspace' } | { kind: 'owner'; column: string }
  conflict: { kind: 'last-write-wins' } | { kind: 'commutative'; perField: Readonly<Record<string, 'set'>> }
  /** Orders the table's changes. */
  watermarkColumn: string
  payloadColumns: readonly string[]
  localIndexes?: readonly LocalIndexSpec[]
  localExcludedColumns?: readonly string[]
  localNullableColumns?: readonly string[]
  /** SQL of functions that the mirror needs before its indexes. */
  localFunctions?: readonly string[]
}

/** An index that only the mirror has. Its name derives from this record's text, so the order of keys matters. */
export interface LocalIndexSpec {
  columns: readonly (
    | string
    | { expression: string; sourceColumns: readonly string[]; order?: 'desc'; nulls?: 'last' }
    | { name: string; order: 'desc' }
  )[]
  where?: string
  using?: 'gin'
}
