import { type Catalog, isMirrorTable } from './read-catalog.ts'

/** They show whether a store's tables are the ones that a version of the client made. */
export interface CatalogDigests {
  mirror: string
  internal: string
}

const inMirror = ({ table }: { table: string }) => isMirrorTable(table)
const isInternal = ({ table }: { table: string }) => !isMirrorTable(table)

export async function digestCatalog({ tables, enums, constraints, indexes }: Catalog): Promise<CatalogDigests> {
  return {
    mirror: await sha256Hex({
      tables: Object.entries(tables).filter(([table]) => isMirrorTable(table)),
      enums,
      constraints: constraints.filter(constraint => inMirror(constraint) && !constraint.isPrimaryKey),
      uniqueIndexes: indexes.filter(index => inMirror(index) && !index.isPrimaryKey),
    }),
    // Internal tables gained columns over time, so the order of those means nothing.
    internal: await sha256Hex({
      tables: Object.entries(tables)
        .filter(([table]) => !isMirrorTable(table))
        .map(([table, columns]) => [table, columns.toSorted((a, b) => (a.name < b.name ? -1 : 1))]),
      constraints: constraints.filter(isInternal),
      indexes: indexes.filter(isInternal),
    }),
  }
}

async function sha256Hex(facts: object) {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(JSON.stringify(facts)))
  return Array.from(new Uint8Array(digest), byte => byte.toString(16).padStart(2, '0')).join('')
}
