import { bigserial, defineTable, integer, jsonb, NOW, text, timestamp, uuid, varchar } from '../../table-declaration.ts'

/** A provider's notification, stored once per external id. */
export const webhookEvents = defineTable(
  'webhook_events',
  {
    id: bigserial({ primaryKey: true }),
    provider: varchar(50, { notNull: true }),
    external_id: varchar(255, { notNull: true }),
    connection_id: uuid(),
    payload: jsonb({ notNull: true }),
    /** applied, lifecycle, dropped_unknown_client_state, dropped_unknown_connection or dropped_forbidden */
    dispatch_outcome: varchar(40),
    received_at: timestamp({ notNull: true, default: NOW }),
    processed_at: timestamp(),
  },
  {
    uniques: [{ name: 'webhook_events_provider_external_uniq', on: ['provider', 'external_id'] }],
    indexes: [
      { name: 'idx_webhook_events_unprocessed', on: ['processed_at'] },
      { name: 'idx_webhook_events_connection', on: ['connection_id'] },
    ],
  },
)

/** A notification that failed, with its retry schedule. */
export const webhookFailures = defineTable(
  'webhook_failures',
  {
    id: bigserial({ primaryKey: true }),
    provider: text({ notNull: true }),
    external_id: text({ notNull: true }),
    connection_id: uuid(),
    user_id: uuid(),
    received_at: timestamp({ notNull: true, default: NOW }),
    payload: jsonb(),
    error: text(),
    retry_count: integer({ default: 0 }),
    resolved_at: timestamp(),
    next_attempt_at: timestamp(),
  },
  {
    uniques: [{ name: 'webhook_failures_provider_external_id_key', on: ['provider', 'external_id'] }],
    indexes: [
      { name: 'idx_webhook_failures_unresolved', on: ['resolved_at'] },
      { name: 'idx_webhook_failures_user', on: ['user_id'] },
      { name: 'idx_webhook_failures_account', on: ['connection_id'] },
      {
        name: 'idx_webhook_failures_mail_input_due',
        on: ['connection_id', 'next_attempt_at', 'id'],
        where: "resolved_at IS NULL AND payload->>'kind' = 'mail_input_v1'",
      },
    ],
  },
)
