import { decodeHtmlEntities } from '@zenqo/contracts/html-entities.ts'
import { idAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { columnsOf, type SelectedRow, sql } from '@zenqo/local-db/schema/sql.ts'
import { contacts } from '@zenqo/local-db/schema/tables/people/contacts.ts'
import { useMemo } from 'react'

const CONTACT_ID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i
const COLUMNS = columnsOf(contacts, ['id', 'photo_url', 'first_name', 'full_name'])

export type ThreadSenders = ReadonlyMap<string | null, { photoUrl: string | null; firstName: string | null }>

const cleanName = (name: string | null) => decodeHtmlEntities(name ?? '').trim() || null

/** Photo and first name by contact id. A failed read leaves it empty: initials and the mail's own names stand in. */
export function useThreadSenders(contactIds: readonly (string | null)[]): ThreadSenders {
  const ids = [...new Set(contactIds)].filter(id => id !== null && CONTACT_ID.test(id)).sort()
  const { data } = useRows(
    ({ userId, workspaceId }) =>
      ids.length === 0
        ? null
        : sql<SelectedRow<typeof COLUMNS>>`
          SELECT ${COLUMNS} FROM contacts
          WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND NOT is_archived AND id = ANY (${ids}::uuid[])`,
    // One dataset, so that the known photos stay while another sender is looked up.
    { acquisitions: idAcquisitions('contacts', ids), window: { key: 'senders', offset: 0 } },
  )
  return useMemo(
    () =>
      new Map(
        data.map(row => [
          row.id,
          { photoUrl: row.photo_url, firstName: cleanName(row.first_name) ?? cleanName(row.full_name) },
        ]),
      ),
    [data],
  )
}
