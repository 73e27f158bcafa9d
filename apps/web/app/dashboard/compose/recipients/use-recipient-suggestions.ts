import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useIdentityDirectory } from '@zenqo/hooks/records/use-identity-directory.ts'
import { getPreferredContactEmail } from '@zenqo/local-db/display/contact.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { columnsOf, type SelectedRow, type Sql, sql } from '@zenqo/local-db/schema/sql.ts'
import { contacts } from '@zenqo/local-db/schema/tables/people/contacts.ts'
import { useState } from 'react'
import { matchesPeople } from '../../search/people-pattern.ts'
import { searchable } from '../../search/text-column.ts'
import { useFewPeople } from '../../search/use-few-people.ts'
import type { RecipientChip } from '../compose-initial.ts'
import { addressesOf } from './addresses.ts'

const MAX_SUGGESTIONS = 20
const PATTERN_CHARACTER = /[%_\\]/
const COLUMNS = columnsOf(
  contacts,
  ['id', 'primary_email', 'work_email', 'personal_email', 'full_name', 'photo_url'],
  'c',
)
type ContactRow = SelectedRow<typeof COLUMNS>

export interface RecipientSuggestion {
  id: string
  email: string
  name: string | null
  photoUrl: string | null
}

/**
 * The user's own contact is read apart, so that the others come in index order and only as far as they are shown. `few`:
 * the only other contacts that can match, where they are known.
 */
function matchingContacts(
  pattern: string,
  few: readonly string[] | null,
  { userId, workspaceId }: AccountScope,
): Sql<ContactRow> {
  // Most contacts have no address, so that cheap test comes before the pattern matches.
  const isFound = (among: typeof few) => sql`
    c.user_id = ${userId} AND c.workspace_id = ${workspaceId} AND c.is_archived = false
    AND coalesce(c.primary_email, c.work_email, c.personal_email) IS NOT NULL
    AND (btrim(c.primary_email) <> '' OR btrim(c.work_email) <> '' OR btrim(c.personal_email) <> '')
    AND ${matchesPeople(sql`c.full_name, c.primary_email, c.work_email, c.personal_email`, pattern, among)}`
  const order = sql`ORDER BY c.last_touch_at DESC NULLS LAST, c.full_name`
  return sql`
    SELECT ${COLUMNS} FROM (
      (SELECT * FROM contacts AS c WHERE ${isFound(few)} AND c.is_self = false ${order} LIMIT ${MAX_SUGGESTIONS})
      UNION ALL SELECT * FROM contacts AS c WHERE ${isFound(null)} AND c.is_self
    ) AS c ${order} LIMIT ${MAX_SUGGESTIONS}`
}

const mentions = (row: ContactRow, query: string) =>
  [row.full_name, row.primary_email, row.work_email, row.personal_email].some(
    text => text && searchable(text).includes(searchable(query)),
  )

export function useRecipientSuggestions(typed: string, chosen: readonly RecipientChip[], isOpen: boolean) {
  useIdentityDirectory('contacts', isOpen)
  const query = typed.trim()
  const hasQuery = query !== ''
  const few = useFewPeople(PATTERN_CHARACTER.test(query) ? '' : query, isOpen)
  const { data, isLoading } = useRows(scope => (hasQuery ? matchingContacts(`%${query}%`, few, scope) : null))
  // While the next lookup runs, the earlier rows that still match stay, so that the list doesn't blink at each key.
  const [earlier, setEarlier] = useState<readonly ContactRow[]>([])
  if (!isLoading && data.length > 0 && data !== earlier) setEarlier(data)
  if (!hasQuery) return []

  const taken = new Set(addressesOf(chosen))
  const rows = isLoading ? earlier.filter(row => mentions(row, query)) : data
  return rows.flatMap((row): RecipientSuggestion[] => {
    const email = getPreferredContactEmail({
      primaryEmail: row.primary_email,
      workEmail: row.work_email,
      personalEmail: row.personal_email,
    })?.toLowerCase()
    return email && !taken.has(email)
      ? [{ id: row.id, email, name: row.full_name || null, photoUrl: row.photo_url }]
      : []
  })
}
