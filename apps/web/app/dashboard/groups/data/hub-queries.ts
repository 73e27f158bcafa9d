import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { SavedPage } from '@zenqo/local-db/replication/slices/coverage.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { type DirectoryRow, directoryRows, GROUP_ORDER } from './directory-queries.ts'
import { coverageReceipts, membershipReceipts } from './membership-coverage.ts'

export const HUB_PAGE_SIZE = 61
const MAX_HUB_PAGE_SIZE = 121
const FACES = 3

/** "pinned" is Top 20 and Nurture. */
export type HubKind = 'all' | 'pinned' | 'ordinary'

export interface HubOptions {
  search?: string
  limit?: number
  offset?: number
  kind?: HubKind
}

interface HubRow extends DirectoryRow {
  member_count: number
  displayable_people_count: number
  last_touch_ts: string | null
  /** The three newest contact members, whether or not the mirror has them. */
  face_contact_ids: string[]
  faces: { id: string; full_name: string | null; photo_url: string | null }[]
}

export interface HubSnapshot {
  items: HubRow[]
  total: number
  group_coverage: SavedPage[]
  people_coverage: SavedPage[]
  membership_coverage: SavedPage[]
}

/** A search never hides Top 20 and Nurture. */
const matchingGroups = (scope: AccountScope, search: string, kind: HubKind) => sql`
  FROM (${directoryRows(scope)}) AS directory
  WHERE (group_identity <> 'ordinary' OR strpos(lower(name), lower(${search.trim()}::text)) > 0)
    ${kind === 'all' ? sql`` : sql`AND (group_identity = 'ordinary') = ${kind === 'ordinary'}::boolean`}`

export const countGroupsHub = (scope: AccountScope, search = '', kind: HubKind = 'all') =>
  sql<{ total: number }>`SELECT count(*)::int AS total ${matchingGroups(scope, search, kind)}`

export function listGroupsHub(scope: AccountScope, options: HubOptions = {}) {
  const { search = '', limit = HUB_PAGE_SIZE, offset = 0, kind = 'all' } = options
  const memberships = sql`
    FROM contact_list_members AS m
    LEFT JOIN contacts AS c ON c.id = m.contact_id AND m.member_type = 'contact' AND NOT c.is_archived
      AND c.user_id = m.user_id AND c.workspace_id = m.workspace_id
    WHERE m.list_id = page.id AND m.user_id = ${scope.userId} AND m.workspace_id = ${scope.workspaceId}`
  return sql<HubRow>`
    SELECT page.*, totals.*, newest.*
    FROM (
      SELECT * ${matchingGroups(scope, search, kind)} ORDER BY ${GROUP_ORDER}
      LIMIT ${Math.min(MAX_HUB_PAGE_SIZE, Math.max(1, Math.trunc(limit)))} OFFSET ${Math.max(0, Math.trunc(offset))}
    ) AS page,
    LATERAL (
      SELECT count(*)::int AS member_count, count(c.id)::int AS displayable_people_count,
        max(c.last_touch_at) AS last_touch_ts
      ${memberships}
    ) AS totals,
    LATERAL (
      SELECT COALESCE(jsonb_agg(contact_id ORDER BY place), '[]') AS face_contact_ids,
        COALESCE(jsonb_agg(face ORDER BY place) FILTER (WHERE face ->> 'id' IS NOT NULL), '[]') AS faces
      FROM (
        SELECT m.contact_id, row_number() OVER (ORDER BY m.added_at DESC NULLS LAST, m.id) AS place,
          jsonb_build_object('id', c.id, 'full_name', c.full_name, 'photo_url', c.photo_url) AS face
        ${memberships} AND m.member_type = 'contact'
        ORDER BY place LIMIT ${FACES}
      ) AS members
    ) AS newest
    ORDER BY ${GROUP_ORDER}`
}

/** One row, so that the page, its total and the coverage that qualifies its counts belong together. */
export const groupsHubSnapshot = (scope: AccountScope, options: HubOptions) => sql<HubSnapshot>`
  WITH hub AS (${listGroupsHub(scope, options)})
  SELECT (SELECT COALESCE(jsonb_agg(hub ORDER BY ${GROUP_ORDER}), '[]') FROM hub) AS items,
    (${countGroupsHub(scope, options.search, options.kind)}) AS total,
    ${coverageReceipts(scope.workspaceId, 'contact_lists')} AS group_coverage,
    ${coverageReceipts(scope.workspaceId, 'contacts')} AS people_coverage,
    ${membershipReceipts(scope.workspaceId, sql`ARRAY(SELECT id::text FROM hub)`)} AS membership_coverage`
