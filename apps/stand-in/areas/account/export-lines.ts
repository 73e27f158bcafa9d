/*
 * Flattens the rows of the given tables into records tagged with their table, then frames them
 * with a manifest and a footer. Both carry one export id, so a reader can pair them.
 */
import type { TableRows } from '../../sample/table-rows.ts'
import type { Owner } from '../../sample/world/owner.ts'

/** The manifest, one line a record, and the footer. */
export function exportLines(owner: Owner, tables: TableRows[]): object[] {
  const exportId = crypto.randomUUID()
  const records = tables.flatMap(({ table, rows }) => rows.map(row => ({ collection: table, ...row })))
  // Filled from the records, not the tables: a table without rows gets no key, so the manifest's
  // collections and the footer's counts both leave it out.
  const counts: Record<string, number> = {}
  for (const { collection } of records) counts[collection] = (counts[collection] ?? 0) + 1
  const manifest = {
    kind: 'manifest',
    format: 'zenqo.account-export',
    version: 1,
    exportId,
    userId: owner.userId,
    requestWorkspaceId: owner.workspaceId,
    createdAt: new Date().toISOString(),
    scope: 'owned-data-in-current-memberships',
    account: { email: owner.personal.email, provider: 'google' },
    collections: Object.keys(counts).map(name => ({
      name,
      fields: Object.keys(records.find(({ collection }) => collection === name) ?? {}),
    })),
    excluded: [],
  }
  return [manifest, ...records, { kind: 'complete', exportId, totalRecords: records.length, counts }]
}
