import { z } from 'zod'
import { acquisitionKey } from '../slices/acquisition-key.ts'
import { type Acquisition, acquisitionSchema, mailboxPageKey } from '../slices/acquisition.ts'
import { contractOf } from '../slices/contract-of.ts'
import { mailboxTimestamp, mailboxRowTimestamp } from '../slices/mailbox-subset.ts'
import { rowIdentity } from '../slices/row-identity.ts'
import { subsetFor } from '../slices/subset.ts'
import type { RowChange } from './row-change.ts'

/** The rows that a page speaks for: those of its slice, up to its last one when it was full. */
export type SnapshotRange = z.infer<typeof snapshotRangeSchema>
export const snapshotRangeSchema = z.object({
  acquisition: acquisitionSchema,
  /** The acquisition's key at the time. Under another one the range means something else by now. */
  contract: z.string(),
  through: z.union([z.string(), mailboxPageKey]).exactOptional(),
})

export function snapshotRange(table: string, acquisition: Acquisition, page: readonly RowChange[]): SnapshotRange {
  const range = { acquisition, contract: acquisitionKey(table, acquisition) }
  const last = page.at(-1)?.value
  if (!last || page.length !== subsetFor(table, acquisition).limit) return range
  const id = rowIdentity(table, last[contractOf(table).keyColumn])
  if (acquisition.kind !== 'inbox' && acquisition.kind !== 'thread') return { ...range, through: id }
  const receivedAt = mailboxRowTimestamp(last, folderOf(acquisition))
  return { ...range, through: { id, receivedAt: typeof receivedAt === 'string' ? receivedAt : null } }
}

const folderOf = (acquisition: Acquisition) => (acquisition.kind === 'inbox' ? acquisition.folder : undefined)

/** SQL that tells whether a row of the mirror, or one that was delivered, is in the range. */
export function acquiredRange(table: string, { acquisition, through }: SnapshotRange) {
  const { where = 'true', params = {} } = subsetFor(table, acquisition)
  const { keyColumn, keyType } = contractOf(table)
  const values = Object.values(params)
  const next = values.length + 1
  if (through === undefined) return { predicate: where, params: values }
  if (typeof through === 'string') {
    return { predicate: `(${where}) AND ${keyColumn} <= $${next}::${keyType}`, params: [...values, through] }
  }
  const column = mailboxTimestamp(folderOf(acquisition))
  const { id, receivedAt } = through
  if (receivedAt === null) {
    return { predicate: `(${where}) AND (${column} IS NOT NULL OR id >= $${next}::uuid)`, params: [...values, id] }
  }
  return {
    predicate: `(${where}) AND (${column}, id) >= ($${next}::timestamptz, $${next + 1}::uuid)`,
    params: [...values, receivedAt, id],
  }
}
