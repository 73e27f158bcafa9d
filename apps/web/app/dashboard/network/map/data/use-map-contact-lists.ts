/*
 * Reads the user's contact lists and their members with two queries, both limited to the current
 * user and workspace, and turns the member rows into a lookup from a contact's id to the ids of
 * its lists.
 */
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useIdentityDirectory } from '@zenqo/hooks/records/use-identity-directory.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { useMemo } from 'react'
import { cached } from '../tiles/cached.ts'

export interface MapContactList {
  id: string
  name: string
  color: string | null
}

/** The user's groups, and which of them each contact is in. */
export function useMapContactLists() {
  useIdentityDirectory('contact_lists')
  useIdentityDirectory('contact_list_members')
  const { data: lists } = useRows(
    ({ userId, workspaceId }) => sql<MapContactList>`
      SELECT id, name, color FROM contact_lists
      WHERE user_id = ${userId} AND workspace_id = ${workspaceId} ORDER BY name ASC`,
  )
  const { data: members } = useRows(
    ({ userId, workspaceId }) => sql<{ list_id: string; contact_id: string }>`
      SELECT list_id, contact_id FROM contact_list_members
      WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND member_type = 'contact' AND contact_id IS NOT NULL`,
  )
  // Rows (l1, c1) and (l2, c1) become c1 → {l1, l2}. A contact in no list has no entry, so a
  // lookup gives undefined, not an empty set.
  const membership = useMemo(() => {
    const listIds = new Map<string, Set<string>>()
    for (const { list_id, contact_id } of members) cached(listIds, contact_id, () => new Set()).add(list_id)
    return listIds
  }, [members])
  return { lists, membership }
}
