import {
  boolean,
  defineTable,
  EMPTY_OBJECT,
  integer,
  jsonb,
  NOW,
  text,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** Where the vault keeps an account's tokens. */
export const providerSecrets = defineTable('provider_secrets', {
  connection_id: uuid({ primaryKey: true, references: toTable('provider_connections', 'cascade') }),
  vault_secret_id: uuid(),
  created_at: timestamp({ notNull: true, default: NOW }),
  updated_at: timestamp({ notNull: true, default: NOW }),
})

/** Mail settings and sync state of an account. */
export const emailSettings = defineTable(
  'email_settings',
  {
    connection_id: uuid({ primaryKey: true, references: toTable('provider_connections', 'cascade') }),
    workspace_id: uuid({ notNull: true, references: toTable('workspaces', 'cascade') }),
    /** gmail-v1 or graph-v1.0 */
    api_version: varchar(30),
    dispatch_inbound_enabled: boolean({ default: false }),
    dispatch_outbound_url: text(),
    /** Sync cursor of each folder. */
    folder_sync_state: jsonb({ default: EMPTY_OBJECT }),
    /** How far back the first sync reaches. */
    initial_sync_days: integer({ notNull: true, default: 40 }),
    initial_sync_started_at: timestamp(),
    initial_sync_completed_at: timestamp(),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: NOW }),
  },
  { indexes: [{ name: 'idx_es_inbound_route', on: ['dispatch_inbound_enabled'] }] },
)

/** Calendar settings and sync state of an account. */
export const calendarSettings = defineTable('calendar_settings', {
  connection_id: uuid({ primaryKey: true, references: toTable('provider_connections', 'cascade') }),
  workspace_id: uuid({ notNull: true, references: toTable('workspaces', 'cascade') }),
  sync_token: text(),
  sync_status: varchar(30, { notNull: true, default: 'idle' }),
  sync_started_at: timestamp(),
  last_sync_error: text(),
  color: varchar(20, { notNull: true, default: '#6366f1' }),
  ical_url: text(),
  created_at: timestamp({ notNull: true, default: NOW }),
  updated_at: timestamp({ notNull: true, default: NOW }),
})
