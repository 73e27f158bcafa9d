/*
 * Decides whether a requested slice has a form that the client's slice builder can produce. It
 * runs `subsetFor` over sample acquisitions of the table and reduces each result to its condition,
 * parameter names, order and limit. A request passes if its own form is among these, whatever its
 * parameter values. The set of forms is built at a table's first request and then kept in memory.
 */
import { lookupPredicates, mailFolders, relatedColumns } from '@zenqo/local-db/schema/loading-policies.ts'
import type { Acquisition, AcquisitionSubset } from '@zenqo/local-db/replication/slices/acquisition.ts'
import { subsetFor } from '@zenqo/local-db/replication/slices/subset.ts'

const ID = '00000000-0000-4000-8000-000000000000'
const NOON = '2026-01-01T12:00:00.000Z'
const accepted = new Map<string, ReadonlySet<string>>()

/** Whether the client's own code can have built this request: nothing else gets into a statement. */
export function isAcceptedSubset(table: string, subset: AcquisitionSubset): boolean {
  const known = accepted.get(table) ?? new Set(listSubsets(table).map(formOf))
  accepted.set(table, known)
  return known.has(formOf(subset))
}

/** All but the values. */
const formOf = ({ where = '', params = {}, orderBy, limit }: AcquisitionSubset) =>
  JSON.stringify([where, Object.keys(params), orderBy, limit])

/** A request of every form that there is for the table. */
function listSubsets(table: string): AcquisitionSubset[] {
  const key = table === 'member_invite_occupancy' ? '1' : ID
  const firstPages: Acquisition[] = [
    { kind: 'page' },
    { kind: 'current' },
    { kind: 'history' },
    { kind: 'window', since: NOON, until: NOON.replace('12', '13') },
    ...Object.keys(lookupPredicates[table] ?? {}).map(field => ({ kind: 'lookup', field, value: 'x' }) as const),
    ...(relatedColumns[table] ?? []).map(column => ({ kind: 'related', column, id: ID }) as const),
  ]
  const mail: Acquisition[] = [
    ...mailFolders.map(folder => ({ kind: 'inbox', folder }) as const),
    ...[ID, 'x'].flatMap(threadId =>
      [true, false].map(includeTrashed => ({ kind: 'thread', threadId, includeTrashed }) as const),
    ),
  ]
  // Ids are tried in every number from 1 to 60, so a form that depends on their number is known up
  // to 60. Other pages are tried from the start and after a key; mail also with a cursor that has
  // no time.
  const acquisitions = [
    ...Array.from({ length: 60 }, (_, i): Acquisition => ({ kind: 'ids', ids: distinctKeys(key, i + 1) })),
    ...firstPages.flatMap(page => [page, { ...page, after: key } as Acquisition]),
    ...mail.flatMap(page =>
      [null, { receivedAt: null, id: ID }, { receivedAt: NOON, id: ID }].map(
        after => ({ ...page, after }) as Acquisition,
      ),
    ),
  ]
  return acquisitions.flatMap(acquisition => {
    try {
      return [subsetFor(table, acquisition)]
    } catch {
      // The table has no such slice.
      return []
    }
  })
}

/**
 * The keys must differ from each other. A count of 3 gives ids that end in 00, 01 and 02, or the
 * plain keys 1, 2 and 3.
 */
const distinctKeys = (key: string, count: number) =>
  Array.from({ length: count }, (_, i) => (key === ID ? ID.slice(0, -2) + String(i).padStart(2, '0') : String(i + 1)))
