import { defaultAcquisition } from '@zenqo/local-db/replication/asking/default-acquisition.ts'
import type { Acquisition } from '@zenqo/local-db/replication/slices/acquisition.ts'
import { limits } from '@zenqo/local-db/schema/loading-policies.ts'

/** A slice of a table that a view needs. */
export interface AcquisitionDescriptor {
  table: string
  acquisition: Acquisition
}

/** What each table is usually read by. */
export const tableAcquisitions = (...tables: string[]): AcquisitionDescriptor[] =>
  tables.map(table => {
    const acquisition = defaultAcquisition(table)
    if (!acquisition) throw new Error(`Missing loading policy for ${table}`)
    return { table, acquisition }
  })

type Ids = readonly (string | null | undefined)[]

/** The rows that hold one of the ids in the column. */
export const relatedAcquisitions = (table: string, column: string, ids: Ids): AcquisitionDescriptor[] =>
  distinct(ids).map(id => ({ table, acquisition: { kind: 'related', column, id } }))

/** The rows with these ids. */
export function idAcquisitions(table: string, ids: Ids): AcquisitionDescriptor[] {
  const wanted = distinct(ids)
  return Array.from({ length: Math.ceil(wanted.length / limits.referenceIds) }, (_, chunk) => {
    const first = chunk * limits.referenceIds
    return { table, acquisition: { kind: 'ids', ids: wanted.slice(first, first + limits.referenceIds) } }
  })
}

const distinct = (ids: Ids) => [...new Set(ids.filter(id => typeof id === 'string' && id !== ''))].sort() as string[]
