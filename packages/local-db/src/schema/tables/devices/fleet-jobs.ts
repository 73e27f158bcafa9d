import { replicate } from '../../replication-policy.ts'
import {
  CLOCK,
  defineTable,
  EMPTY_OBJECT,
  integer,
  jsonb,
  ownerColumns,
  RANDOM_UUID,
  text,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** One LinkedIn action that a device carries out. Devices take it by a claim; the mirror only shows how it went. */
export const fleetJobs = defineTable(
  'fleet_jobs',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    /** linkedin.enrich_contact or linkedin.send_dm */
    kind: text({ notNull: true }),
    /** queued, claimed and provider_started are live; outcome_unknown; then done, failed or cancelled. */
    status: text({ notNull: true, default: 'queued' }),
    origin: text({ notNull: true }),
    contact_id: uuid({ references: toTable('contacts', 'set null') }),
    payload: jsonb({ notNull: true, default: EMPTY_OBJECT }),
    agent_tool_call_id: uuid(),
    /** Without it no message is sent. One live job for each, so that one tap sends one message. */
    approval_ref: uuid(),
    ask_item_id: uuid(),
    mcp_approval_id: uuid(),
    claimed_by_device: uuid(),
    claim_expires_at: timestamp(),
    provider_started_at: timestamp(),
    attempt_count: integer({ notNull: true, default: 0 }),
    /** capability for any able device, initiating_device for the one where it was started. */
    dispatch_scope: text({ notNull: true, default: 'capability' }),
    initiating_device_id: uuid(),
    /** Users read it. */
    result_summary: text(),
    result_json: jsonb(),
    result_hash: varchar(64),
    error_code: text(),
    created_at: timestamp({ notNull: true, default: CLOCK }),
    finished_at: timestamp(),
    /** A day after the tap that approved it. */
    execute_by: timestamp(),
  },
  {
    checks: [{ condition: "kind IN ('linkedin.enrich_contact', 'linkedin.send_dm')" }],
    indexes: [
      { name: 'fleet_jobs_claim_idx', on: ['status', 'kind', 'created_at'] },
      { name: 'fleet_jobs_user_status_idx', on: ['user_id', 'status'] },
      { name: 'fleet_jobs_workspace_idx', on: ['workspace_id'] },
      { name: 'fleet_jobs_ask_item', on: ['ask_item_id'], unique: true, where: 'ask_item_id IS NOT NULL' },
      {
        name: 'fleet_jobs_approval_ref_uq',
        on: ['approval_ref'],
        unique: true,
        where: "approval_ref IS NOT NULL AND status IN ('queued','claimed','provider_started')",
      },
      {
        name: 'fleet_jobs_mcp_approval_uq',
        on: ['mcp_approval_id'],
        unique: true,
        where: "mcp_approval_id IS NOT NULL AND status IN ('queued','claimed','provider_started','outcome_unknown')",
      },
    ],
  },
)

export const fleetJobsReplication = replicate(fleetJobs, {
  watermarkColumn: 'created_at',
  undelivered: [
    'payload',
    'agent_tool_call_id',
    'approval_ref',
    'ask_item_id',
    'mcp_approval_id',
    'claimed_by_device',
    'claim_expires_at',
    'provider_started_at',
    'attempt_count',
    'dispatch_scope',
    'initiating_device_id',
    'result_json',
    'result_hash',
    'execute_by',
  ],
})
