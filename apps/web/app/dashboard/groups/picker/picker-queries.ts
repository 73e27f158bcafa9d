import { inNetworkSql } from '@zenqo/hooks/records/network.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { sql, sqlText } from '@zenqo/local-db/schema/sql.ts'
import { hasName, hasText } from '../../search/people-pattern.ts'

const MAX_PAGE_SIZE = 120

export interface PickerPerson {
  id: string
  full_name: string | null
  current_title: string | null
  current_company_name: string | null
  photo_url: string | null
  /** Null unless the person is in the group. */
  member_id: string | null
}

const COLUMNS = sql`c.id, c.full_name, c.current_title, c.current_company_name, c.photo_url, c.last_touch_at`
const ORDER = sql`last_touch_at DESC NULLS LAST, full_name, id`
const IN_NETWORK = sqlText(inNetworkSql('c'))

const isListed = ({ userId, workspaceId }: AccountScope) =>
  sql`c.user_id = ${userId} AND c.workspace_id = ${workspaceId} AND c.is_archived = false AND c.is_self = false`

export interface PickerSearch {
  text: string
  /** The only people who can match, where they are known. */
  few: readonly string[] | null
}

function matches({ text: typed, few }: PickerSearch) {
  const text = typed.trim()
  if (!text) return sql`TRUE`
  const pattern = text.replace(/[\\%_]/g, '\\$&')
  const texts = sql`c.full_name, c.current_company_name, c.current_title`
  return sql`(${hasText(texts, pattern, few)} OR ${hasName(pattern, few)})`
}

/** Members and others are read apart, so that the others come in index order and only as far as the page. */
function candidates(groupId: string, search: PickerSearch, scope: AccountScope) {
  const isMembership = sql`m.list_id = ${groupId} AND m.contact_id = c.id
    AND m.user_id = ${scope.userId} AND m.workspace_id = ${scope.workspaceId}`
  const isFound = sql`${isListed(scope)} AND ${matches(search)}`
  return {
    members: sql`FROM contact_list_members AS m JOIN contacts AS c ON ${isMembership} WHERE ${isFound}`,
    others: sql`FROM contacts AS c
      WHERE ${isFound} AND ${IN_NETWORK} AND NOT EXISTS (SELECT FROM contact_list_members AS m WHERE ${isMembership})`,
  }
}

/** The group's people first, then the rest of the network; each by last contact. */
export function listGroupPickerPeople(
  groupId: string,
  search: PickerSearch,
  limit: number,
  scope: AccountScope,
  offset = 0,
) {
  const { members, others } = candidates(groupId, search, scope)
  const count = Math.min(MAX_PAGE_SIZE, Math.max(1, Math.trunc(limit)))
  const start = Math.max(0, Math.trunc(offset))
  return sql<PickerPerson>`
    SELECT id, full_name, current_title, current_company_name, photo_url, member_id FROM (
      SELECT ${COLUMNS}, m.id AS member_id ${members}
      UNION ALL
      (SELECT ${COLUMNS}, NULL::uuid ${others} ORDER BY ${ORDER} LIMIT ${start + count})
    ) AS people
    ORDER BY member_id IS NULL, ${ORDER} LIMIT ${count} OFFSET ${start}`
}

export function countGroupPickerPeople(groupId: string, search: PickerSearch, scope: AccountScope) {
  const { members, others } = candidates(groupId, search, scope)
  return sql<{ total: number }>`SELECT ((SELECT count(*) ${members}) + (SELECT count(*) ${others}))::int AS total`
}

export const countNetwork = (scope: AccountScope) => sql<{ network_total: number }>`
  SELECT count(*)::int AS network_total FROM contacts AS c WHERE ${isListed(scope)} AND ${IN_NETWORK}`
