import {
  bigserial,
  CLOCK,
  defineTable,
  EMPTY_OBJECT,
  integer,
  interval,
  jsonb,
  NOW,
  text,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** A push subscription at a provider. */
export const providerSubscriptions = defineTable(
  'provider_subscriptions',
  {
    id: bigserial({ primaryKey: true }),
    connection_id: uuid({ notNull: true, references: toTable('provider_connections', 'cascade') }),
    workspace_id: uuid({ notNull: true, references: toTable('workspaces', 'cascade') }),
    /** google_mail, microsoft_mail, microsoft_calendar or google_calendar */
    kind: varchar(30, { notNull: true }),
    state: varchar(30, { notNull: true, default: 'active' }),
    external_id: varchar(255),
    external_resource: varchar(255),
    /** Finds the connection of an Outlook notification, whose subscription id can change. */
    client_state_hash: text(),
    /** An older one that is still to be removed. */
    prior_external_id: text(),
    expires_at: timestamp(),
    last_webhook_received_at: timestamp(),
    last_renewed_at: timestamp(),
    silence_immunity_until: timestamp(),
    /** Longer silence means that it is stale. */
    silence_threshold: interval({ notNull: true, default: '12 hours' }),
    consecutive_failures: integer({ notNull: true, default: 0 }),
    state_reason: text(),
    state_changed_at: timestamp(),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: NOW }),
  },
  {
    uniques: [{ name: 'provider_subscriptions_connection_id_kind_key', on: ['connection_id', 'kind'] }],
    indexes: [
      { name: 'idx_psub_state', on: ['state'] },
      { name: 'idx_psub_expiring', on: ['expires_at'] },
      { name: 'idx_psub_client_state_hash', on: ['client_state_hash'] },
    ],
  },
)

export const providerSubscriptionAudits = defineTable(
  'provider_subscription_audits',
  {
    id: bigserial({ primaryKey: true }),
    connection_id: uuid({ references: toTable('provider_connections', 'cascade') }),
    provider: varchar(20, { notNull: true }),
    outcome: varchar(40, { notNull: true }),
    payload: jsonb({ notNull: true, default: EMPTY_OBJECT }),
    created_at: timestamp({ notNull: true, default: CLOCK }),
  },
  { indexes: [{ name: 'idx_psub_audit_conn', on: ['connection_id', 'created_at'] }] },
)

/** One sync of an account's mail or calendar. */
export const syncRuns = defineTable(
  'sync_runs',
  {
    id: bigserial({ primaryKey: true }),
    connection_id: uuid({ notNull: true, references: toTable('provider_connections', 'cascade') }),
    /** mail or calendar */
    kind: varchar(30, { notNull: true }),
    /** running, success, failed or partial */
    status: varchar(30, { notNull: true }),
    started_at: timestamp({ notNull: true, default: NOW }),
    finished_at: timestamp(),
    duration_ms: integer(),
    messages_new: integer({ default: 0 }),
    messages_updated: integer({ default: 0 }),
    events_new: integer({ default: 0 }),
    events_updated: integer({ default: 0 }),
    error_category: varchar(50),
    error_message: text(),
    correlation_id: varchar(100),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: NOW }),
  },
  { indexes: [['connection_id'], ['kind'], ['updated_at']] },
)
