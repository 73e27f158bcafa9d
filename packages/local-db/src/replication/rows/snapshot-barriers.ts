import { z } from 'zod'
import type { SqlRunner } from '../../engine/sql-runner.ts'
import { quoteIdentifier } from '../../engine/statements/quote-identifier.ts'
import { acquisitionKey } from '../slices/acquisition-key.ts'
import { contractOf } from '../slices/contract-of.ts'
import { rowIdentity } from '../slices/row-identity.ts'
import { leaveOutRefused } from './leave-out-refused.ts'
import type { RowChange } from './row-change.ts'
import { acquiredRange, type SnapshotRange, snapshotRangeSchema } from './snapshot-range.ts'

const transactionId = z.union([z.string(), z.number()])

/** At which moment of the server a page was read. */
export type SnapshotMetadata = z.infer<typeof snapshotMetadataSchema>
export const snapshotMetadataSchema = z.object({
  /** Every transaction below it was over. */
  xmin: transactionId,
  /** None from here on had begun. */
  xmax: transactionId,
  /** Those in between that were still under way. */
  xip_list: z.array(transactionId),
  snapshot_mark: z.number(),
  /** Where the server's log was, as decimal text. */
  database_lsn: z.string(),
})

/** A page that was read ahead of the stream: until the stream gets there, its changes of these rows are old news. */
export type SnapshotBarrier = z.infer<typeof snapshotBarrierSchema>
export const snapshotBarrierSchema = z.object({
  metadata: snapshotMetadataSchema,
  /** The rows that the page brought. */
  ids: z.array(z.string()),
  range: snapshotRangeSchema.nullable(),
})

/** Whether the page already showed what the change did. */
export function visibleInSnapshot({ headers }: RowChange, { xmin, xmax, xip_list, database_lsn }: SnapshotMetadata) {
  if (headers.lsn !== undefined && BigInt(headers.lsn) >= BigInt(database_lsn)) return false
  const [first, end] = [BigInt(xmin), BigInt(xmax)]
  // A stream carries only the lower 32 bits of a transaction's id. It is the one nearest to the snapshot.
  const ids = (headers.txids ?? []).map(id => end + BigInt.asIntN(32, BigInt(id) - end))
  if (ids.length === 0) return false
  const latest = ids.reduce((a, b) => (a > b ? a : b))
  return latest < first || (latest < end && !xip_list.some(id => BigInt(id) === latest))
}

/**
 * Leaves out the changes that pages already showed: those of rows that a page brought, and those that put a row where a
 * page did not find it any more. What has left a page's range since is told by a later change, which stays.
 */
export async function filterSnapshotChanges(
  transaction: SqlRunner,
  table: string,
  changes: readonly RowChange[],
  barriers: readonly SnapshotBarrier[],
): Promise<RowChange[]> {
  const { keyColumn } = contractOf(table)
  let left = [...changes]
  for (const { metadata, ids, range } of barriers) {
    const seen = left.filter(change => visibleInSnapshot(change, metadata))
    if (seen.length === 0) continue
    const delivered = new Set(ids)
    const isDelivered = ({ value }: RowChange) => delivered.has(rowIdentity(table, value[keyColumn]))
    const others = seen.filter(change => !isDelivered(change) && change.headers.operation !== 'delete')
    const covered = new Set([...seen.filter(isDelivered), ...(await findInRange(transaction, table, others, range))])
    left = left.filter(change => !covered.has(change))
  }
  return left
}

async function findInRange(
  transaction: SqlRunner,
  table: string,
  changes: readonly RowChange[],
  range: SnapshotRange | null,
): Promise<RowChange[]> {
  if (changes.length === 0 || !range || !isCurrent(table, range)) return []
  const { predicate, params } = acquiredRange(table, range)
  const found: RowChange[] = []
  await leaveOutRefused(transaction, changes, async some => {
    const { rows } = await transaction.query<{ __number: number }>(
      `SELECT __number::int
       FROM jsonb_array_elements($${params.length + 1}::jsonb) WITH ORDINALITY AS __change (__value, __number),
         jsonb_populate_record(NULL::${quoteIdentifier(table)}, __value)
       WHERE ${predicate}`,
      [...params, JSON.stringify(some.map(({ value }) => value))],
    )
    found.push(...rows.map(row => some[row.__number - 1]!))
  })
  return found
}

/** A client that asks for slices in another way by now can't say what the range was. */
function isCurrent(table: string, { acquisition, contract }: SnapshotRange) {
  try {
    return acquisitionKey(table, acquisition) === contract
  } catch {
    return false
  }
}
