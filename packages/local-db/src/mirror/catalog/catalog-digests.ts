import { sha256Hex } from '@zenqo/contracts/sha256.ts'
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
    mirror: await digest({
      tables: Object.entries(tables).filter(([table]) => isMirrorTable(table)),
      enums,
      constraints: constraints.filter(constraint => inMirror(constraint) && !constraint.isPrimaryKey),
      uniqueIndexes: indexes.filter(index => inMirror(index) && !index.isPrimaryKey),
    }),
    // Internal tables gained columns over time, so the order of those means nothing.
    internal: await digest({
      tables: Object.entries(tables)
        .filter(([table]) => !isMirrorTable(table))
        .map(([table, columns]) => [table, columns.toSorted((a, b) => (a.name < b.name ? -1 : 1))]),
      constraints: constraints.filter(isInternal),
      indexes: indexes.filter(isInternal),
    }),
  }
}

const digest = (facts: object) => sha256Hex(JSON.stringify(facts))
