import { replicate } from '../../replication-policy.ts'
import {
  arrayOf,
  boolean,
  CLOCK,
  defineTable,
  integer,
  NOW,
  ownerColumns,
  RANDOM_UUID,
  text,
  timestamp,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** A connected mail and calendar account. A disconnected one stays, with `deactivated_at`. */
export const providerConnections = defineTable(
  'provider_connections',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    /** gmail or outlook */
    provider: varchar(50, { notNull: true }),
    external_account_id: varchar(255, { notNull: true }),
    email: varchar(255, { notNull: true }),
    display_name: varchar(255),
    has_mail: boolean({ notNull: true, default: false }),
    has_calendar: boolean({ notNull: true, default: false }),
    has_contacts: boolean({ notNull: true, default: false }),
    /** active, degraded, reauth_required or disabled */
    state: varchar(30, { notNull: true, default: 'active' }),
    /** idle, syncing or error */
    sync_state: varchar(30, { default: 'idle' }),
    is_default_mail: boolean({ default: false }),
    is_default_calendar: boolean({ default: false }),
    consecutive_failures: integer({ notNull: true, default: 0 }),
    last_failure_at: timestamp(),
    last_failure_category: varchar(50),
    state_reason: text(),
    state_changed_at: timestamp(),
    scopes: arrayOf(text()),
    token_expires_at: timestamp(),
    last_refreshed_at: timestamp(),
    /** Claims a token refresh, so that only one runs. */
    refresh_version: integer({ notNull: true, default: 0 }),
    last_synced_mail_at: timestamp(),
    drafts_reconciled_at: timestamp(),
    last_synced_calendar_at: timestamp(),
    last_webhook_received_at: timestamp(),
    sync_locked_until: timestamp(),
    sync_lease_token: uuid(),
    deactivated_at: timestamp(),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [['user_id', 'provider', 'external_account_id']],
    indexes: [
      { name: 'provider_connections_workspace_idx', on: ['workspace_id'] },
      ['user_id'],
      ['state'],
      ['sync_state'],
      ['user_id', 'is_default_mail'],
      ['user_id', 'is_default_calendar'],
    ],
  },
)

export const providerConnectionsReplication = replicate(providerConnections, {
  undelivered: [
    'token_expires_at',
    'last_refreshed_at',
    'refresh_version',
    'last_synced_mail_at',
    'last_synced_calendar_at',
    'last_webhook_received_at',
    'sync_locked_until',
  ],
  localExcludedColumns: ['sync_lease_token', 'drafts_reconciled_at'],
  localIndexes: [{ columns: ['has_mail', 'state', 'deactivated_at'] }],
})
