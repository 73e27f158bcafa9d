import {
  type AcquisitionDescriptor,
  idAcquisitions,
  relatedAcquisitions,
} from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { acquisitionKey } from '@zenqo/local-db/replication/slices/acquisition-key.ts'
import type { Acquisition } from '@zenqo/local-db/replication/slices/acquisition.ts'
import { acquisitionCoverageFromRows, acquisitionReceiptSchema } from '@zenqo/local-db/replication/slices/coverage.ts'
import type { PreparedContactRow, RailCoverageEntry } from './prepared-contacts.ts'

// Saved coverage tells an empty section that is fully fetched from one that is still on its way.

export const slicesOfContact = (table: string, contactId: string | null) =>
  relatedAcquisitions(table, 'contact_id', [contactId])

/** The memberships, and then the lists that they name. */
export const groupSlices = (contactId: string | null, row: PreparedContactRow | undefined) => [
  ...slicesOfContact('contact_list_members', contactId),
  ...idAcquisitions('contact_lists', row?.groups.map(group => group.list_id) ?? []),
]

/** The slices whose coverage the contact's next row must report. */
export const referencesOf = (contactId: string, row: PreparedContactRow | undefined) =>
  contactRailCoverageReferences(
    [
      // The lists matter only while none is shown; leaving them out otherwise saves a second read.
      ...groupSlices(contactId, row?.groups.some(group => group.id !== null) ? undefined : row),
      ...slicesOfContact('linkedin_profile_changes', contactId),
      ...slicesOfContact('contact_notes', contactId),
    ],
    row?.coverage ?? [],
  )

/** Each slice's first page, the continuations that saved receipts name, and the first page that isn't saved yet. */
export function contactRailCoverageReferences(
  initial: readonly AcquisitionDescriptor[],
  entries: readonly RailCoverageEntry[],
): AcquisitionDescriptor[] {
  const saved = new Map(entries.map(({ table, acquisition, value }) => [`${table}:${acquisition}`, value]))
  const listed = new Map<string, AcquisitionDescriptor>()
  function follow(table: string, acquisition: Acquisition) {
    const key = `${table}:${acquisitionKey(table, acquisition)}`
    if (listed.has(key)) return
    listed.set(key, { table, acquisition })
    const receipt = acquisitionReceiptSchema.safeParse(saved.get(key)).data
    if (receipt?.next && !receipt.complete) follow(table, receipt.next)
  }
  for (const { table, acquisition } of initial) follow(table, acquisition)
  return [...listed.values()]
}

export const contactRailCoverageReady = (
  initial: readonly AcquisitionDescriptor[],
  entries: readonly RailCoverageEntry[],
): boolean =>
  initial.every(({ table, acquisition }) => {
    const pages = entries.filter(entry => entry.table === table)
    return acquisitionCoverageFromRows(table, acquisition, pages).kind === 'complete'
  })
