import type { AcquisitionSubset } from '../slices/acquisition.ts'
import { contractOf } from '../slices/contract-of.ts'
import type { StreamPosition } from './progress.ts'

/** Where a table's changes and slices come from, in the columns that are delivered. */
export const shapeUrl = (origin: string, table: string) =>
  `${origin}/api/data/shapes/${table}?columns=${contractOf(table).columns.toSorted().join(',')}`

/** `url`: the table's own, and `position` where its stream is, if there is one. */
export function subsetUrl(url: string, position: StreamPosition | null, subset: AcquisitionSubset): string {
  const address = new URL(url)
  const { where, params, orderBy, limit } = subset
  const query = {
    ...position,
    log: 'changes_only',
    ...(where !== undefined && { subset__where: where }),
    ...(params && { subset__params: JSON.stringify(params) }),
    subset__order_by: orderBy,
    subset__limit: String(limit),
  }
  for (const [name, value] of Object.entries(query)) address.searchParams.set(name, value)
  return address.href
}
