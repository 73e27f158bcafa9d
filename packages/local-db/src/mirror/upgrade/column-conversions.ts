/*
 * Tells the mirror upgrade how old values reach a rebuilt table. COLUMN_CONVERSIONS is asked when
 * a column that both tables have changed its type or became NOT NULL; without an entry the upgrade
 * throws. DERIVED_COLUMNS is asked for a column that the old table lacks. Its SQL runs against the
 * old table, so it can still read a column that is about to go, as capture_source does with
 * custom_fields. If a column listed in `from` is missing, the new one is treated like any other
 * new column.
 */
import { DELIVERY_SORT_SQL } from '../../schema/tables/mail/mailbox-messages.ts'

/** How a column's old values fit its new declaration. Any other change of a type or to NOT NULL is refused. */
export type ColumnConversion = 'timestamp_without_time_zone_as_utc' | 'varchar_to_text' | 'require_no_null'

/**
 * utc('added_at') gives { added_at: 'timestamp_without_time_zone_as_utc' }. Such an entry also
 * covers a column that became NOT NULL at the same time: it is checked for NULL first, then
 * converted.
 */
const utc = (...columns: string[]) =>
  Object.fromEntries(columns.map(column => [column, 'timestamp_without_time_zone_as_utc' as const]))
/**
 * For a column that keeps its type and only becomes NOT NULL. With a changed type this entry makes
 * the upgrade throw.
 */
const required = { workspace_id: 'require_no_null' } as const

/** By table and column name. */
export const COLUMN_CONVERSIONS: Readonly<Record<string, Readonly<Record<string, ColumnConversion>>>> = {
  calendar_event_attendees: utc('created_at'),
  calendar_events: utc('created_at', 'updated_at'),
  contact_list_members: { ...utc('added_at'), ...required },
  contact_lists: { ...utc('created_at', 'updated_at'), ...required },
  contact_notes: { ...utc('parsed_date', 'created_at', 'updated_at'), mentions: 'require_no_null' },
  contacts: {
    ...utc(
      'last_touch_at',
      'last_inbound_at',
      'last_outbound_at',
      'linkedin_last_synced_at',
      'email_verified_at',
      'ai_summary_updated_at',
      'next_followup_date',
      'archived_at',
      'created_at',
      'updated_at',
    ),
    first_name: 'varchar_to_text',
    last_name: 'varchar_to_text',
    location_city: 'varchar_to_text',
    location_country: 'varchar_to_text',
    ...required,
  },
  email_attachments: { ...utc('created_at'), ...required },
  email_templates: { ...utc('created_at', 'updated_at'), ...required },
  feed_events: utc('expires_at', 'created_at', 'updated_at'),
  linkedin_profile_changes: utc('detected_at', 'processed_at'),
  mailbox_messages: {
    ...utc(
      'scheduled_at',
      'sent_at',
      'received_at',
      'retention_expires_at',
      'snoozed_until',
      'created_at',
      'updated_at',
    ),
    ...required,
  },
  mail_threads: utc('last_message_at', 'first_message_at', 'created_at', 'updated_at'),
  provider_connections: {
    ...utc('last_failure_at', 'sync_locked_until', 'deactivated_at', 'created_at', 'updated_at'),
    ...required,
  },
  scheduled_emails: {
    ...utc('dead_lettered_at', 'approved_at', 'sent_at', 'created_at', 'updated_at'),
    ...required,
  },
  user_companies: utc('created_at', 'updated_at'),
  workspace_members: utc('invited_at', 'joined_at', 'created_at'),
  workspaces: utc('created_at', 'updated_at'),
}

/** New columns that start with what older ones say, by table and column name. */
export const DERIVED_COLUMNS: Readonly<
  Record<string, Readonly<Record<string, { from: readonly string[]; sql: string }>>>
> = {
  contact_list_members: {
    capture_source: {
      from: ['custom_fields'],
      sql: `CASE WHEN custom_fields ->> 'captureSource' IN ('scan', 'card', 'add', 'debrief')
          THEN custom_fields ->> 'captureSource' END`,
    },
  },
  mailbox_messages: {
    delivery_sort_at: {
      from: ['folder', 'sent_at', 'received_at', 'updated_at'],
      sql: DELIVERY_SORT_SQL,
    },
  },
}
