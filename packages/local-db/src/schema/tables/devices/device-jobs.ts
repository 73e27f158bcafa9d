import {
  boolean,
  defineTable,
  EMPTY_OBJECT,
  integer,
  jsonb,
  NOW,
  ownerColumns,
  RANDOM_UUID,
  smallint,
  text,
  timestamp,
  toTable,
  uuid,
} from '../../table-declaration.ts'

/** LinkedIn reads in several steps, carried out by one device. */
export const deviceJobs = defineTable(
  'device_jobs',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    ref: text({ notNull: true }),
    kind: text({ notNull: true }),
    title: text({ notNull: true }),
    params: jsonb({ notNull: true }),
    plan: jsonb({ notNull: true, default: EMPTY_OBJECT }),
    priority: smallint({ notNull: true, default: 50 }),
    /** waiting_for_device, queued, running and paused are open. */
    state: text({ notNull: true }),
    /** For a paused job: challenge, rate_limited, signed_out, monthly_limit, budget or offline. */
    state_reason: text(),
    resume_after: timestamp(),
    origin: text({ notNull: true }),
    surface: text({ notNull: true }),
    conversation_id: uuid(),
    agent_run_id: uuid(),
    tool_call_id: uuid(),
    /** No two open jobs of a user share one. */
    dedupe_key: text({ notNull: true }),
    claimed_device_id: uuid({ references: toTable('fleet_devices', 'set null') }),
    claimed_platform: text(),
    claimed_at: timestamp(),
    last_device_seen_at: timestamp(),
    ops_done: integer({ notNull: true, default: 0 }),
    ops_planned: integer(),
    search_ops: integer({ notNull: true, default: 0 }),
    ready_by: timestamp(),
    result: jsonb(),
    document_id: uuid(),
    need_id: uuid(),
    confirmation_sent_at: timestamp(),
    completion_sent_at: timestamp(),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: NOW }),
    started_at: timestamp(),
    finished_at: timestamp(),
    expires_at: timestamp({ notNull: true, default: { sql: "now() + interval '7 days'" } }),
    version: integer({ notNull: true, default: 1 }),
  },
  {
    foreignKeys: [
      {
        name: 'device_jobs_need_owner_fk',
        columns: ['need_id', 'user_id', 'workspace_id'],
        references: { table: 'discovery_needs', columns: ['id', 'user_id', 'workspace_id'] },
        onDelete: { setNull: ['need_id'] },
      },
    ],
    indexes: [
      { name: 'device_jobs_ref', on: ['user_id', 'workspace_id', 'ref'], unique: true },
      {
        name: 'device_jobs_open_dedupe',
        on: ['user_id', 'workspace_id', 'dedupe_key'],
        unique: true,
        where: "state IN ('waiting_for_device', 'queued', 'running', 'paused')",
      },
      { name: 'device_jobs_device_open', on: ['claimed_device_id'], where: "state IN ('queued', 'running', 'paused')" },
      { name: 'device_jobs_need', on: ['need_id'], where: 'need_id IS NOT NULL' },
    ],
  },
)

/** One step of a device job. */
export const deviceJobOps = defineTable(
  'device_job_ops',
  {
    job_id: uuid({ notNull: true, references: toTable('device_jobs', 'cascade') }),
    seq: integer({ notNull: true }),
    op: jsonb({ notNull: true }),
    state: text({ notNull: true }),
    cache_hit: boolean({ notNull: true, default: false }),
    receipt: jsonb(),
    result_digest: text(),
    issued_at: timestamp({ notNull: true, default: NOW }),
    finished_at: timestamp(),
  },
  { primaryKey: ['job_id', 'seq'] },
)
