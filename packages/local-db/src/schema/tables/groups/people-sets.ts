import {
  arrayOf,
  bigint,
  defineTable,
  integer,
  jsonb,
  NOW,
  ownerColumns,
  RANDOM_UUID,
  text,
  timestamp,
  toTable,
  uuid,
} from '../../table-declaration.ts'

/** A labelled set of people, made by hand or read from a source step by step. */
export const peopleSets = defineTable(
  'people_sets',
  {
    id: text({ primaryKey: true }),
    ...ownerColumns,
    label: text({ notNull: true }),
    contact_ids: arrayOf(uuid(), { notNull: true }),
    /** People who are no contacts. */
    person_refs: jsonb(),
    source_kind: text({ notNull: true, default: 'working' }),
    connection_id: uuid(),
    source_spec: jsonb(),
    read_state: text({ notNull: true, default: 'complete' }),
    read_cursor: text(),
    read_offset: bigint({ notNull: true, default: 0 }),
    read_processed: bigint({ notNull: true, default: 0 }),
    read_skipped: bigint({ notNull: true, default: 0 }),
    read_origin_run_id: uuid({ references: toTable('agent_runs', 'set null') }),
    /** Changes when the read starts over. */
    read_generation: uuid({ notNull: true, default: RANDOM_UUID }),
    read_claim_id: uuid(),
    read_claimed_until: timestamp(),
    read_reason: text(),
    read_retry_attempts: integer({ notNull: true, default: 0 }),
    read_retry_at: timestamp(),
    last_refreshed_at: timestamp(),
    refresh_requested_at: timestamp(),
    created_at: timestamp({ notNull: true, default: NOW }),
    expires_at: timestamp({ notNull: true, default: { sql: "now() + interval '30 days'" } }),
  },
  {
    uniques: [['id', 'user_id', 'workspace_id']],
    indexes: [{ name: 'people_sets_owner_expiry', on: ['user_id', 'workspace_id', 'expires_at'] }],
  },
)
