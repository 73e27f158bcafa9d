import { z } from 'zod'
import type { DeliveredRow } from './account-rows.ts'
import { acquisitionKey, canonicalAcquisition } from './acquisition-key.ts'
import { type Acquisition, acquisitionSchema } from './acquisition.ts'
import { contractOf } from './contract-of.ts'
import { mailboxRowTimestamp } from './mailbox-subset.ts'
import { rowIdentity } from './row-identity.ts'
import { subsetFor } from './subset.ts'

/** What came of one page. */
export type AcquisitionReceipt = z.infer<typeof acquisitionReceiptSchema>
export const acquisitionReceiptSchema = z.object({
  rows: z.number(),
  /** No page follows. */
  complete: z.boolean(),
  next: acquisitionSchema.nullable(),
})

/** `rows`: what the page brought, in its order. A full page may be the last one: then an empty one follows. */
export function acquisitionReceipt(
  table: string,
  acquisition: Acquisition,
  rows: readonly DeliveredRow[],
): AcquisitionReceipt {
  const last = rows.at(-1)
  if (!last || acquisition.kind === 'ids' || rows.length < subsetFor(table, acquisition).limit) {
    return { rows: rows.length, complete: true, next: null }
  }
  const id = rowIdentity(table, last[contractOf(table).keyColumn])
  return { rows: rows.length, complete: false, next: canonicalAcquisition(table, following(acquisition, last, id)) }
}

function following(acquisition: Exclude<Acquisition, { kind: 'ids' }>, last: DeliveredRow, id: string): Acquisition {
  if (acquisition.kind !== 'inbox' && acquisition.kind !== 'thread') return { ...acquisition, after: id }
  const receivedAt = mailboxRowTimestamp(last, acquisition.kind === 'inbox' ? acquisition.folder : undefined)
  if (receivedAt !== null && typeof receivedAt !== 'string') throw new Error('Invalid saved mailbox continuation')
  return { ...acquisition, after: { receivedAt, id } }
}

/** A page as the mirror's record of slices has it. */
export interface SavedPage {
  /** The acquisition's key. */
  acquisition: string
  /** Its receipt. */
  value: unknown
  fresh: boolean
}

/** How much of a slice the mirror holds, over all its pages. */
export type AcquisitionCoverage = { kind: 'complete' | 'partial'; rows: number; fresh: boolean } | { kind: 'missing' }

/** Walks from the slice's first page to its last, or to the first that is missing. */
export function acquisitionCoverageFromRows(
  table: string,
  first: Acquisition,
  saved: readonly SavedPage[],
): AcquisitionCoverage {
  const pages = new Map(saved.map(page => [page.acquisition, page]))
  const walked = new Set<string>()
  let acquisition = first
  let rows = 0
  let fresh = true
  for (;;) {
    const key = acquisitionKey(table, acquisition)
    if (walked.has(key)) throw new Error('Cyclic acquisition continuation')
    walked.add(key)
    const page = pages.get(key)
    // A record that can't be read is as good as none.
    const receipt = acquisitionReceiptSchema.safeParse(page?.value).data
    if (!page || !receipt) return rows > 0 ? { kind: 'partial', rows, fresh } : { kind: 'missing' }
    rows += receipt.rows
    fresh &&= page.fresh
    if (receipt.complete) return { kind: 'complete', rows, fresh }
    if (!receipt.next) throw new Error('Incomplete acquisition has no continuation')
    acquisition = receipt.next
  }
}

/** How much of the whole table the mirror holds. */
export const directoryCoverageFromRows = (table: string, saved: readonly SavedPage[]) =>
  acquisitionCoverageFromRows(table, { kind: 'page' }, saved)
