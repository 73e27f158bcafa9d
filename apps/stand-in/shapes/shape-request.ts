import type { AcquisitionSubset } from '@zenqo/local-db/replication/slices/acquisition.ts'
import { contractOf } from '@zenqo/local-db/replication/slices/contract-of.ts'
import { z } from 'zod'
import { isAcceptedSubset } from './accepted-subsets.ts'
import { parsePosition, type Position } from './position.ts'

/** What a client wants of a table. */
export type ShapeRequest = SubsetRequest | ChangesRequest

interface TableRequest {
  table: string
  columns: string[]
  /** Names the changes that the client's position belongs to; null when it has none. */
  handle: string | null
}
export interface SubsetRequest extends TableRequest {
  kind: 'subset'
  subset: AcquisitionSubset
}
export interface ChangesRequest extends TableRequest {
  kind: 'changes'
  /** Null: all that there are. */
  from: Position | 'now' | null
  /** When there are none, the answer may take its time. */
  canWait: boolean
}

/** Null for what no client of ours asks. */
export function parseShapeRequest(table: string, query: URLSearchParams): ShapeRequest | null {
  const columns = query.get('columns')?.split(',') ?? []
  const isKnown = columns.includes('id') && columns.every(column => contractOf(table).columns.includes(column))
  if (!isKnown) return null
  const common = { table, columns, handle: query.get('handle') }
  if (query.has('subset__limit')) {
    const subset = parseSubset(query)
    return subset && isAcceptedSubset(table, subset) ? { ...common, kind: 'subset', subset } : null
  }
  const offset = query.get('offset') ?? ''
  const from = offset === 'now' ? offset : parsePosition(offset)
  if (from === null && offset !== '-1') return null
  return { ...common, kind: 'changes', from, canWait: query.get('live') === 'true' }
}

const Parameters = z.record(z.string(), z.string())

function parseSubset(query: URLSearchParams): AcquisitionSubset | null {
  const where = query.get('subset__where')
  try {
    return {
      ...(where !== null && { where }),
      params: Parameters.parse(JSON.parse(query.get('subset__params') ?? '{}')),
      orderBy: query.get('subset__order_by') ?? '',
      limit: Number(query.get('subset__limit')),
    }
  } catch {
    return null
  }
}
