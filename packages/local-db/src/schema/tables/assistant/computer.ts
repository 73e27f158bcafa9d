import {
  bigint,
  boolean,
  CLOCK,
  defineTable,
  EMPTY_OBJECT,
  integer,
  jsonb,
  numeric,
  ownerColumns,
  RANDOM_UUID,
  text,
  timestamp,
  toTable,
  uuid,
} from '../../table-declaration.ts'

/** The assistant's own computer, one for each owner. */
export const qiroComputerInstances = defineTable(
  'qiro_computer_instances',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    opaque_ref: text({ notNull: true }),
    provider_instance_id: text(),
    /** creating at first; a deleted one no longer counts. */
    state: text({ notNull: true, default: 'creating' }),
    template: text({ notNull: true }),
    image_digest: text(),
    lifecycle: jsonb(),
    model_token_hash: text(),
    model_token_revoked_at: timestamp(),
    ready_at: timestamp(),
    provisioning_lease_until: timestamp(),
    last_audit_at: timestamp(),
    crons_found: integer({ notNull: true, default: 0 }),
    created_at: timestamp({ notNull: true, default: CLOCK }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [
      { name: 'qiro_computer_instances_owner_key', on: ['id', 'user_id', 'workspace_id'] },
      { name: 'qiro_computer_instances_opaque_ref_key', on: ['opaque_ref'] },
    ],
    indexes: [
      {
        name: 'qiro_computer_instances_one_live',
        on: ['user_id', 'workspace_id'],
        unique: true,
        where: "state <> 'deleted'",
      },
      {
        name: 'qiro_computer_instances_by_token',
        on: ['model_token_hash'],
        unique: true,
        where: 'model_token_hash IS NOT NULL',
      },
      {
        name: 'qiro_computer_instances_by_provider',
        on: ['provider_instance_id'],
        unique: true,
        where: 'provider_instance_id IS NOT NULL',
      },
    ],
  },
)

/** A piece of work that the assistant does there. */
export const qiroComputerErrands = defineTable(
  'qiro_computer_errands',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    instance_id: uuid({ notNull: true }),
    /** The short name that the user sees. */
    ref: text({ notNull: true }),
    title: text({ notNull: true }),
    ask: text({ notNull: true }),
    expect: jsonb({ notNull: true, default: EMPTY_OBJECT }),
    /** queued, running, checking and delivering are open. */
    state: text({ notNull: true, default: 'queued' }),
    origin: text({ notNull: true }),
    instruction_id: uuid(),
    conversation_id: uuid(),
    surface: text(),
    session_id: text(),
    response_id: text(),
    run_id: uuid({ references: toTable('agent_runs', 'set null') }),
    turns: integer({ notNull: true, default: 0 }),
    continued: boolean({ notNull: true, default: false }),
    started_at: timestamp(),
    turn_started_at: timestamp(),
    finished_at: timestamp(),
    stop_requested_at: timestamp(),
    outcome: text(),
    result: jsonb(),
    cost_usd: numeric(12, 6, { notNull: true, default: '0' }),
    model_calls: integer({ notNull: true, default: 0 }),
    tokens_in: bigint({ notNull: true, default: 0 }),
    tokens_out: bigint({ notNull: true, default: 0 }),
    delivered_at: timestamp(),
    folder_purge_after: timestamp(),
    folder_purged_at: timestamp(),
    lease_until: timestamp(),
    attempts: integer({ notNull: true, default: 0 }),
    created_at: timestamp({ notNull: true, default: CLOCK }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [
      { name: 'qiro_computer_errands_owner_key', on: ['id', 'user_id', 'workspace_id'] },
      { name: 'qiro_computer_errands_ref_key', on: ['user_id', 'workspace_id', 'ref'] },
    ],
    foreignKeys: [
      {
        name: 'qiro_computer_errands_instance_owner',
        columns: ['instance_id', 'user_id', 'workspace_id'],
        references: { table: 'qiro_computer_instances', columns: ['id', 'user_id', 'workspace_id'] },
        onDelete: 'cascade',
      },
    ],
    indexes: [
      { name: 'qiro_computer_errands_by_owner', on: ['user_id', 'workspace_id', 'created_at'] },
      {
        name: 'qiro_computer_errands_open',
        on: ['user_id', 'workspace_id', 'created_at'],
        where: "state IN ('queued', 'running', 'checking', 'delivering')",
      },
      { name: 'qiro_computer_errands_by_instance', on: ['instance_id'] },
      { name: 'qiro_computer_errands_by_instruction', on: ['instruction_id'], where: 'instruction_id IS NOT NULL' },
      { name: 'qiro_computer_errands_by_conversation', on: ['conversation_id'], where: 'conversation_id IS NOT NULL' },
      {
        name: 'qiro_computer_errands_purge_due',
        on: ['folder_purge_after'],
        where: 'folder_purged_at IS NULL AND folder_purge_after IS NOT NULL',
      },
    ],
  },
)

/** A file that the assistant keeps or made there. */
export const qiroComputerFiles = defineTable(
  'qiro_computer_files',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    errand_id: uuid(),
    name: text({ notNull: true }),
    media_type: text({ notNull: true }),
    bytes: bigint({ notNull: true }),
    sha256: text({ notNull: true }),
    storage_path: text({ notNull: true }),
    checked: jsonb(),
    created_at: timestamp({ notNull: true, default: CLOCK }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [
      { name: 'qiro_computer_files_owner_key', on: ['id', 'user_id', 'workspace_id'] },
      { name: 'qiro_computer_files_content_key', on: ['errand_id', 'name', 'sha256'] },
    ],
    foreignKeys: [
      {
        name: 'qiro_computer_files_errand_owner',
        columns: ['errand_id', 'user_id', 'workspace_id'],
        references: { table: 'qiro_computer_errands', columns: ['id', 'user_id', 'workspace_id'] },
        onDelete: 'cascade',
      },
    ],
    indexes: [
      { name: 'qiro_computer_files_by_errand', on: ['errand_id', 'created_at'] },
      { name: 'qiro_computer_files_by_owner', on: ['user_id', 'workspace_id', 'created_at'] },
    ],
  },
)
