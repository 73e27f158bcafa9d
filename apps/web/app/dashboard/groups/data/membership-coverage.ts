import { relatedAcquisitions, tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import {
  type AcquisitionCoverage,
  acquisitionCoverageFromRows,
  directoryCoverageFromRows,
  type SavedPage,
} from '@zenqo/local-db/replication/slices/coverage.ts'
import { sql, type Sql } from '@zenqo/local-db/schema/sql.ts'

// A count of mirrored rows is the group's size only once the mirror holds all of its memberships.

const MEMBERS = 'contact_list_members'
const IS_DIRECTORY_PAGE = sql`acquisition::jsonb ->> 'kind' = 'page'`

/** A table's coverage receipts as one JSON array; by default those of its directory pages. */
export const coverageReceipts = (workspaceId: string, table: string, condition: Sql = IS_DIRECTORY_PAGE) => sql`(
  SELECT COALESCE(jsonb_agg(jsonb_build_object('acquisition', acquisition, 'value', value, 'fresh', fresh)), '[]')
  FROM _sync_coverage WHERE table_name = ${`${workspaceId}:${table}`} AND (${condition}))`

/** `groupIds` is an expression of type `text[]`. */
export const membershipReceipts = (workspaceId: string, groupIds: Sql) =>
  coverageReceipts(
    workspaceId,
    MEMBERS,
    sql`${IS_DIRECTORY_PAGE}
      OR (acquisition::jsonb ->> 'column' = 'list_id' AND acquisition::jsonb ->> 'id' = ANY (${groupIds}))`,
  )

export const heldMembershipCoverage = (workspaceId: string, ids: readonly string[]) =>
  sql<{ coverage: SavedPage[] }>`SELECT ${membershipReceipts(workspaceId, sql`${ids}::text[]`)} AS coverage`

export const isCompleteAndFresh = (coverage: AcquisitionCoverage): boolean =>
  coverage.kind === 'complete' && coverage.fresh

/** The groups whose memberships are all in the mirror. */
export function completeMemberships(ids: readonly string[], receipts: readonly SavedPage[]): Set<string> {
  if (isCompleteAndFresh(directoryCoverageFromRows(MEMBERS, receipts))) return new Set(ids)
  const coverageOf = (id: string) =>
    acquisitionCoverageFromRows(MEMBERS, { kind: 'related', column: 'list_id', id }, receipts)
  return new Set(ids.filter(id => isCompleteAndFresh(coverageOf(id))))
}

/**
 * What to acquire so that the groups can be counted. A table's requests are served one at a time, so the first page of
 * all memberships goes first: for most accounts it settles every group in one round trip.
 */
export function missingMemberships(ids: readonly string[], receipts: readonly SavedPage[]) {
  if (directoryCoverageFromRows(MEMBERS, receipts).kind === 'missing') return tableAcquisitions(MEMBERS)
  const complete = completeMemberships(ids, receipts)
  const incomplete = ids.filter(id => !complete.has(id))
  return relatedAcquisitions(MEMBERS, 'list_id', incomplete)
}
