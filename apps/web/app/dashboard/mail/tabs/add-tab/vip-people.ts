import { FrequentRecipients } from '@zenqo/contracts/mail/summaries.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { columnsOf, type SelectedRow, sql } from '@zenqo/local-db/schema/sql.ts'
import { contacts } from '@zenqo/local-db/schema/tables/people/contacts.ts'
import { fetchServerSummary, useServerSummary } from '../../../mailbox/server-summary.ts'

const FREQUENT_PATH = '/api/inbox/frequent-recipients'
const FREQUENT_REFRESH_MS = 300_000
const CONTACT_COLUMNS = columnsOf(contacts, ['primary_email', 'work_email', 'personal_email', 'full_name', 'photo_url'])
type ContactRow = SelectedRow<typeof CONTACT_COLUMNS>

export interface VipPerson {
  email: string
  name: string | null
  photoUrl: string | null
  /** Whether the person is ticked. */
  on: boolean
}

/** The preferred one first. */
const addressesOf = (row: ContactRow) =>
  [row.primary_email, row.work_email, row.personal_email].flatMap(address => address?.trim().toLowerCase() || [])

/** Empty until the server has answered. */
export function useFrequentRecipients(): VipPerson[] {
  const { data } = useServerSummary({
    name: 'inbox-frequent-recipients',
    enabled: true,
    load: (scope, signal) => fetchServerSummary(FREQUENT_PATH, scope, signal, FrequentRecipients),
    refreshIntervalMs: FREQUENT_REFRESH_MS,
  })
  return (data ?? []).map(({ email, name }) => ({ email, name: name ?? null, photoUrl: null, on: true }))
}

/** The contacts' photos, by address. */
export function usePortraits(addresses: readonly string[]): ReadonlyMap<string, string | null> {
  const { data } = useRows(({ userId, workspaceId }) =>
    addresses.length === 0
      ? null
      : sql<ContactRow>`
            WITH listed AS (SELECT jsonb_array_elements_text(${JSON.stringify(addresses)}::text::jsonb) AS address)
            SELECT ${CONTACT_COLUMNS} FROM contacts
            WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND is_archived = false AND photo_url IS NOT NULL
              AND (lower(primary_email) IN (TABLE listed) OR lower(work_email) IN (TABLE listed)
                OR lower(personal_email) IN (TABLE listed))`,
  )
  return new Map(data.flatMap(row => addressesOf(row).map(address => [address, row.photo_url] as const)))
}
