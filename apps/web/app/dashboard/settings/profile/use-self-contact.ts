import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { columnsOf, sql, type SelectedRow } from '@zenqo/local-db/schema/sql.ts'
import { contacts } from '@zenqo/local-db/schema/tables/people/contacts.ts'
import { useSettingsScope } from '../store/use-view-store.ts'

const COLUMNS = columnsOf(contacts, ['full_name', 'photo_url'], 'c')

/** The user's own contact. With no contact, no error and nothing loading, the server has none. */
export function useSelfContact() {
  const { userId } = useSettingsScope()
  const { data, isLoading, error, refetch } = useRows(
    ({ workspaceId }) => sql<SelectedRow<typeof COLUMNS>>`
      SELECT ${COLUMNS} FROM contacts c
      WHERE c.user_id = ${userId} AND c.workspace_id = ${workspaceId} AND c.is_self AND NOT c.is_archived
      ORDER BY c.id LIMIT 1`,
    { acquisitions: [{ table: 'contacts', acquisition: { kind: 'lookup', field: 'self_owner_id', value: userId } }] },
  )
  const contact = data[0] ?? null
  // A failed lookup doesn't matter while the mirror has the row.
  return { contact, isLoading, hasFailed: error !== null && contact === null, retry: refetch }
}
