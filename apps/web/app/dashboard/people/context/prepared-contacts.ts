import type { AcquisitionDescriptor } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { CONTACT_RECORDS_SQL } from '@zenqo/hooks/records/record-queries.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import { acquisitionHashSql } from '@zenqo/local-db/mirror/internal-tables/replication-tables.ts'
import { acquisitionKey } from '@zenqo/local-db/replication/slices/acquisition-key.ts'
import type { SavedPage } from '@zenqo/local-db/replication/slices/coverage.ts'
import { tableKey } from '@zenqo/local-db/replication/table-key.ts'
import { compileSql, sql, type Sql, sqlText } from '@zenqo/local-db/schema/sql.ts'
import { type ContactGroupSnapshotRow, listContactGroupSnapshot } from '../../groups/contact-groups.ts'
import { contactMailboxSql } from '../../mailbox/contact-mail-queries.ts'
import { contactLinkedinSql, contactNotesSql } from '../subject-queries.ts'

const MAX_LINKEDIN_CHANGES = 50
const MAX_NOTES = 3
const MAX_MESSAGES = 20

export interface ContactProfileRow {
  contact_id: string
  /** Null when the mirror has no such contact, or it is archived. */
  contact: Row | null
}

/** A contact that was created on this device and is not on the server. */
export interface ContactCreateStatus {
  state: 'pending' | 'failed'
  happened_at: number
}

export interface RailCoverageEntry extends SavedPage {
  table: string
}

/** All that the person rail shows beside the profile; every list is newest first. */
export interface PreparedContactRow {
  contact_id: string
  groups: ContactGroupSnapshotRow[]
  linkedin: Row[]
  notes: Row[]
  mailbox: Row[]
  create_status: ContactCreateStatus | null
  coverage: RailCoverageEntry[]
}

export interface PreparedContactRequest {
  id: string
  /** The slices whose saved coverage the row reports. */
  references: readonly AcquisitionDescriptor[]
}

type Reader = Pick<LocalDb, 'query'>

const CONTACT_PROFILES_SQL = `
  SELECT requested.contact_id,
    (SELECT to_jsonb(record) FROM (${CONTACT_RECORDS_SQL} AND c.id = requested.contact_id LIMIT 1) AS record) AS contact
  FROM unnest($3::uuid[]) AS requested (contact_id)`

export const readContactProfiles = async (db: Reader, { userId, workspaceId }: AccountScope, ids: readonly string[]) =>
  (await db.query<ContactProfileRow>(CONTACT_PROFILES_SQL, [userId, workspaceId, ids])).rows

const CONTACT_ID = sql`requested.contact_id`
const asJsonList = (query: Sql) => sql`to_jsonb(ARRAY(SELECT to_jsonb(item) FROM (${query}) AS item))`

/** The newest of the contact's unsent creations and logged refusals decides. */
const createStatusSql = ({ userId, workspaceId }: AccountScope) => sql`
  SELECT to_jsonb(status) FROM (
    SELECT CASE WHEN status = 'failed' THEN 'failed' ELSE 'pending' END AS state, updated_at AS happened_at FROM _outbox
    WHERE op = 'contact.create' AND status <> 'synced' AND workspace_id = ${workspaceId}
      AND payload ->> 'id' = ${CONTACT_ID}::text
    UNION ALL
    SELECT 'failed', ts FROM _conflict_log, COALESCE(dropped_payload -> 'op' -> 'payload', dropped_payload -> 'payload') AS payload
    WHERE kind = 'rejection' AND op = 'contact.create' AND payload ->> 'id' = ${CONTACT_ID}::text
      AND COALESCE(dropped_payload -> 'op' ->> 'workspaceId', dropped_payload ->> 'workspaceId') = ${workspaceId}
  ) AS status
  WHERE EXISTS (SELECT FROM contacts
    WHERE id = ${CONTACT_ID} AND user_id = ${userId} AND workspace_id = ${workspaceId} AND NOT is_archived)
  ORDER BY happened_at DESC LIMIT 1`

const COVERAGE_SQL = sql`
  SELECT receipt."table", saved.acquisition, saved.value, saved.fresh
  FROM jsonb_to_recordset(requested.receipts) AS receipt (table_name text, "table" text, acquisition text)
  JOIN _sync_coverage AS saved ON saved.table_name = receipt.table_name AND saved.acquisition = receipt.acquisition
    AND saved.acquisition_hash = ${sqlText(acquisitionHashSql('receipt.acquisition'))}`

/** One statement for all contacts. A table that it reads must also be in `WATCHED_TABLES`. */
export function preparedContactsSql(scope: AccountScope, contacts: readonly PreparedContactRequest[]) {
  const requested = contacts.map(({ id, references }) => ({
    contact_id: id,
    receipts: references.map(({ table, acquisition }) => ({
      table_name: tableKey(scope.workspaceId, table),
      table,
      acquisition: acquisitionKey(table, acquisition),
    })),
  }))
  return compileSql(sql`
    SELECT requested.contact_id,
      ${asJsonList(listContactGroupSnapshot(CONTACT_ID, scope))} AS groups,
      ${asJsonList(contactLinkedinSql(scope, CONTACT_ID, MAX_LINKEDIN_CHANGES))} AS linkedin,
      ${asJsonList(contactNotesSql(scope, CONTACT_ID, MAX_NOTES))} AS notes,
      ${asJsonList(contactMailboxSql(scope, CONTACT_ID, MAX_MESSAGES))} AS mailbox,
      (${createStatusSql(scope)}) AS create_status,
      ${asJsonList(COVERAGE_SQL)} AS coverage
    FROM jsonb_to_recordset(${JSON.stringify(requested)}::text::jsonb) AS requested (contact_id uuid, receipts jsonb)`)
}

export async function readPreparedContacts(
  db: Reader,
  scope: AccountScope,
  contacts: readonly PreparedContactRequest[],
) {
  if (contacts.length === 0) return []
  const { sql: text, params } = preparedContactsSql(scope, contacts)
  return (await db.query<PreparedContactRow>(text, params)).rows
}
