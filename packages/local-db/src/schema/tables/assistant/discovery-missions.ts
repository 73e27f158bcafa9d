import {
  arrayOf,
  bigint,
  bigserial,
  CLOCK,
  defineTable,
  EMPTY_OBJECT,
  jsonb,
  ownerColumns,
  RANDOM_UUID,
  smallint,
  text,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** The assistant's search for one need. Every change is an event with the next number. */
export const agentDiscoveryMissions = defineTable(
  'agent_discovery_missions',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    conversation_id: uuid(),
    user_message_id: uuid(),
    originating_agent_run_id: uuid(),
    protocol_version: varchar(80, { notNull: true }),
    /** user_turn, or goal_need for a need of a goal. */
    purpose: text({ notNull: true, default: 'user_turn' }),
    goal_intent_id: uuid({ references: toTable('intents', 'cascade') }),
    goal_revision: timestamp(),
    goal_need_key: text(),
    compared_candidate_keys: arrayOf(text()),
    assigned_device_id: uuid(),
    need: jsonb({ notNull: true }),
    need_hash: varchar(64, { notNull: true }),
    source_policy: varchar(24, { notNull: true }),
    allowed_tools: arrayOf(text(), { notNull: true }),
    binding_hash: varchar(64, { notNull: true }),
    host_binding_hash: varchar(64),
    /** The provider account under which it reads. */
    account_binding_hash: varchar(64),
    /** "active" while it runs. */
    state: varchar(24, { notNull: true, default: 'active' }),
    /** The number of the latest event; a request names the one that it expects. */
    causal_version: bigint({ notNull: true, default: 0 }),
    max_invocations: smallint({ notNull: true, default: 32 }),
    invocation_count: smallint({ notNull: true, default: 0 }),
    terminal_invocation_count: smallint({ notNull: true, default: 0 }),
    terminal_code: varchar(100),
    terminal_hash: varchar(64),
    completion_message_id: uuid(),
    created_at: timestamp({ notNull: true, default: CLOCK }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
    terminal_at: timestamp(),
    expires_at: timestamp(),
  },
  {
    uniques: [
      { name: 'agent_discovery_missions_user_message_uq', on: ['user_message_id'] },
      { name: 'agent_discovery_missions_scope_uq', on: ['id', 'user_id', 'workspace_id'] },
    ],
    indexes: [
      {
        name: 'agent_discovery_goal_need_unique',
        on: ['user_id', 'workspace_id', 'goal_intent_id', 'goal_revision', 'goal_need_key'],
        unique: true,
        where: "purpose='goal_need'",
      },
      {
        name: 'agent_discovery_goal_pending',
        on: ['user_id', 'updated_at'],
        where: "purpose='goal_need' AND state='active'",
      },
      { name: 'agent_discovery_missions_conversation_created_idx', on: ['conversation_id', 'created_at'] },
      {
        name: 'agent_discovery_missions_active_workspace_idx',
        on: ['workspace_id', 'updated_at'],
        where: "state = 'active'",
      },
      { name: 'agent_discovery_missions_expiry_idx', on: ['expires_at'], where: 'expires_at IS NOT NULL' },
    ],
  },
)

/** A tool that a mission called. */
export const agentDiscoveryInvocations = defineTable(
  'agent_discovery_invocations',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    mission_id: uuid({ notNull: true }),
    ...ownerColumns,
    agent_run_id: uuid({ references: toTable('agent_runs', 'set null') }),
    agent_tool_call_id: uuid({ references: toTable('agent_tool_calls', 'set null') }),
    request_key: varchar(512, { notNull: true }),
    tool_name: varchar(100, { notNull: true }),
    /** linkedin or another */
    source: varchar(24, { notNull: true }),
    canonical_request: jsonb({ notNull: true }),
    request_hash: varchar(64, { notNull: true }),
    binding_hash: varchar(64, { notNull: true }),
    execution_binding_hash: varchar(64),
    host_binding_hash: varchar(64),
    account_binding_hash: varchar(64),
    /** requested, committed and provider_started, and then completed, cancelled, expired or outcome_unknown. */
    state: varchar(24, { notNull: true, default: 'requested' }),
    authorization_expires_at: timestamp({ notNull: true }),
    emitted_handle: jsonb(),
    continuation_snapshot: jsonb(),
    continuation_hash: varchar(64),
    committed_at: timestamp(),
    provider_started_at: timestamp(),
    execution_deadline_at: timestamp(),
    terminal_at: timestamp(),
    model_output: jsonb(),
    model_output_hash: varchar(64),
    receipt: jsonb(),
    receipt_hash: varchar(64),
    terminal_code: varchar(100),
    /** Until then nothing more is read from the account. */
    account_stop_until: timestamp(),
    created_at: timestamp({ notNull: true, default: CLOCK }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [
      { name: 'agent_discovery_invocations_request_key_uq', on: ['mission_id', 'request_key'] },
      { name: 'agent_discovery_invocations_mission_id_id_uq', on: ['mission_id', 'id'] },
    ],
    foreignKeys: [
      {
        name: 'agent_discovery_invocations_mission_scope_fk',
        columns: ['mission_id', 'user_id', 'workspace_id'],
        references: { table: 'agent_discovery_missions', columns: ['id', 'user_id', 'workspace_id'] },
        onDelete: 'cascade',
      },
    ],
    indexes: [
      {
        name: 'agent_discovery_invocations_nonretryable_request_uq',
        on: ['mission_id', 'request_hash'],
        unique: true,
        where: "state IN ('requested', 'committed', 'provider_started', 'outcome_unknown')",
      },
      {
        name: 'agent_discovery_invocations_one_unresolved_uq',
        on: ['mission_id'],
        unique: true,
        where: "state IN ('requested', 'committed', 'provider_started')",
      },
      {
        name: 'agent_discovery_invocations_one_account_read_uq',
        on: ['account_binding_hash'],
        unique: true,
        where: "source = 'linkedin' AND state IN ('committed', 'provider_started')",
      },
      { name: 'agent_discovery_invocations_mission_created_idx', on: ['mission_id', 'created_at'] },
      {
        name: 'agent_discovery_invocations_account_stop_idx',
        on: ['account_binding_hash', 'account_stop_until'],
        where: 'account_stop_until IS NOT NULL',
      },
    ],
  },
)

/** A mission's log. */
export const agentDiscoveryEvents = defineTable(
  'agent_discovery_events',
  {
    id: bigserial({ primaryKey: true }),
    mission_id: uuid({ notNull: true }),
    ...ownerColumns,
    invocation_id: uuid(),
    /** The number within the mission. */
    seq: bigint({ notNull: true }),
    kind: varchar(24, { notNull: true }),
    request_hash: varchar(64),
    receipt_hash: varchar(64),
    payload: jsonb({ notNull: true, default: EMPTY_OBJECT }),
    created_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [{ name: 'agent_discovery_events_mission_seq_uq', on: ['mission_id', 'seq'] }],
    foreignKeys: [
      {
        name: 'agent_discovery_events_mission_scope_fk',
        columns: ['mission_id', 'user_id', 'workspace_id'],
        references: { table: 'agent_discovery_missions', columns: ['id', 'user_id', 'workspace_id'] },
        onDelete: 'cascade',
      },
      {
        name: 'agent_discovery_events_invocation_scope_fk',
        columns: ['mission_id', 'invocation_id'],
        references: { table: 'agent_discovery_invocations', columns: ['mission_id', 'id'] },
        onDelete: 'cascade',
      },
    ],
    indexes: [
      {
        name: 'agent_discovery_events_invocation_kind_uq',
        on: ['invocation_id', 'kind'],
        unique: true,
        where: 'invocation_id IS NOT NULL',
      },
      {
        name: 'agent_discovery_events_mission_terminal_uq',
        on: ['mission_id'],
        unique: true,
        where: "kind = 'terminal' AND invocation_id IS NULL",
      },
      { name: 'agent_discovery_events_mission_delta_idx', on: ['mission_id', 'seq'] },
    ],
  },
)
