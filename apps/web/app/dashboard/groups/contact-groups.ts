/*
 * Builds the queries for the groups a contact is in and turns snapshot rows into display groups.
 * Both queries share the joins and account filter of membershipsOf but differ in what they let
 * through: one returns only memberships whose list and contact are present, the other also returns
 * incomplete ones, which contactGroupsDisplay drops.
 */
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { sql, type Sql } from '@zenqo/local-db/schema/sql.ts'
import { type GroupIdentity, groupIdentitySql } from './group-tags.ts'

/** One membership of a contact. The list's own columns are null while the mirror lacks the list. */
export interface ContactGroupSnapshotRow {
  list_id: string
  id: string | null
  name: string | null
  color: string | null
  sort_order: number | null
  /** The contact is in the mirror and not archived. */
  contact_visible: boolean
  group_identity: GroupIdentity
}

export interface ContactRailGroup {
  id: string
  name: string
  color: string | null
  identity: GroupIdentity
}

/**
 * Ends inside the WHERE clause, so a caller can append further AND conditions. The account checks
 * on lists and contacts stand in the ON clauses, so one that does not match gives nulls and the
 * membership row stays.
 */
const membershipsOf = (contactId: string | Sql, { userId, workspaceId }: AccountScope) => sql`
  FROM contact_list_members AS m
  LEFT JOIN contact_lists AS l ON l.id = m.list_id AND l.user_id = m.user_id AND l.workspace_id = m.workspace_id
  LEFT JOIN contacts AS c ON c.id = m.contact_id AND c.user_id = m.user_id AND c.workspace_id = m.workspace_id
  WHERE m.user_id = ${userId} AND m.workspace_id = ${workspaceId}
    AND m.contact_id = ${contactId} AND m.member_type = 'contact'`

/**
 * The two null checks drop memberships whose list or contact is absent. An archived contact still
 * counts here.
 */
export const listContactGroupMembership = (contactId: string, scope: AccountScope) => sql<{ list_id: string }>`
  SELECT DISTINCT m.list_id ${membershipsOf(contactId, scope)} AND l.id IS NOT NULL AND c.id IS NOT NULL
  ORDER BY m.list_id`

/** `contactId` may be a column of an enclosing query. */
export const listContactGroupSnapshot = (contactId: string | Sql, scope: AccountScope) => sql<ContactGroupSnapshotRow>`
  SELECT DISTINCT m.list_id, l.id, l.name, l.color, l.sort_order, c.is_archived IS FALSE AS contact_visible,
    ${groupIdentitySql(sql`l.smart_rules`)} AS group_identity
  ${membershipsOf(contactId, scope)}
  ORDER BY l.sort_order, l.name, m.list_id`

/**
 * A row with a list_id but a null id yields nothing.
 */
export const contactGroupsDisplay = (rows: readonly ContactGroupSnapshotRow[]): ContactRailGroup[] =>
  rows.flatMap(({ id, name, color, contact_visible, group_identity: identity }) =>
    id !== null && name !== null && contact_visible ? [{ id, name, color, identity }] : [],
  )
