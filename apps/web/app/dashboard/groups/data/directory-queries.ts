import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { type GroupIdentity, groupIdentitySql, SAVED_RULES_FILTER } from '../group-tags.ts'

const TOP20_MEMBER_LIMIT = 20
const IDENTITY_NAMES = { top_20: 'Top 20', nurture: 'Nurture' }

export interface DirectoryRow {
  id: string
  name: string
  color: string | null
  icon: string | null
  sort_order: number | null
  type: string | null
  group_identity: GroupIdentity
  is_saved: boolean
}

export const directoryRows = ({ userId, workspaceId }: AccountScope) => sql<DirectoryRow>`
  SELECT id, name, color, icon, sort_order, type, ${groupIdentitySql(sql`smart_rules`)} AS group_identity,
    (smart_rules @> ${SAVED_RULES_FILTER}::text::jsonb) IS TRUE AS is_saved
  FROM contact_lists WHERE user_id = ${userId} AND workspace_id = ${workspaceId}`

/** Top 20, Nurture, saved groups, then the rest. */
export const GROUP_ORDER = sql`
  CASE WHEN group_identity = 'top_20' THEN 0 WHEN group_identity = 'nurture' THEN 1 WHEN is_saved THEN 2 ELSE 3 END,
  name COLLATE "unicode", id`

export const listGroupDirectory = (scope: AccountScope) =>
  sql<DirectoryRow>`SELECT * FROM (${directoryRows(scope)}) AS directory ORDER BY ${GROUP_ORDER}`

export const getGroup = (id: string, scope: AccountScope) => sql<DirectoryRow>`${directoryRows(scope)} AND id = ${id}`

/** Counts every membership, archived contacts included. Null counts every group. */
export const listGroupCounts = ({ userId, workspaceId }: AccountScope, ids: readonly string[] | null) => sql<{
  id: string
  member_count: number
}>`
  SELECT l.id, (
    SELECT count(*)::int FROM contact_list_members AS m
    WHERE m.list_id = l.id AND m.user_id = l.user_id AND m.workspace_id = l.workspace_id
  ) AS member_count
  FROM contact_lists AS l
  WHERE l.user_id = ${userId} AND l.workspace_id = ${workspaceId} ${ids ? sql`AND l.id = ANY (${ids}::uuid[])` : sql``}
  ORDER BY l.id`

export type GroupDirectoryItem = ReturnType<typeof toDirectoryItem>

export const toDirectoryItem = ({ group_identity: identity, ...row }: DirectoryRow) => ({
  id: row.id,
  name: identity === 'ordinary' ? row.name : IDENTITY_NAMES[identity],
  color: row.color,
  icon: row.icon,
  type: row.type ?? 'manual',
  sortOrder: row.sort_order ?? 0,
  identity,
  isSaved: row.is_saved,
  memberLimit: identity === 'top_20' ? TOP20_MEMBER_LIMIT : null,
})
