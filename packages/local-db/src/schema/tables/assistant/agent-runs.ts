import {
  CLOCK,
  defineTable,
  EMPTY_OBJECT,
  integer,
  jsonb,
  numeric,
  RANDOM_UUID,
  smallint,
  text,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** One run of a model: a turn of a chat, a brief, a draft, a classification. */
export const agentRuns = defineTable(
  'agent_runs',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    workspace_id: uuid({ notNull: true, references: toTable('workspaces', 'cascade') }),
    user_id: uuid({ notNull: true, references: toTable('profiles', 'cascade') }),
    /** Only a chat has one. */
    conversation_id: uuid({ references: toTable('chat_conversations', 'cascade') }),
    /** Null until the answer is stored. */
    assistant_message_id: uuid({ references: toTable('chat_messages', 'set null') }),
    /** chat, approved_action, brief, draft, onboarding_classify, voice_profile, reach_out_because, debrief_extract, autoname, persona_classify, mission_nudge, mission_next_move, followup_decision, memory_extract or memory_distill */
    kind: text({ notNull: true }),
    /** running, completed, errored or aborted */
    status: text({ notNull: true }),
    model: text({ notNull: true }),
    prompt_version: text({ notNull: true }),
    tokens_in: integer({ notNull: true, default: 0 }),
    tokens_out: integer({ notNull: true, default: 0 }),
    tokens_cached_in: integer(),
    tokens_cache_write_in: integer(),
    cost_usd: numeric(10, 6, { notNull: true, default: '0' }),
    latency_ms: integer(),
    /** Counted from the same start as latency_ms. */
    first_token_ms: integer(),
    /** The user's vote: 1 or -1. */
    feedback: smallint(),
    feedback_at: timestamp(),
    error_code: text(),
    metadata: jsonb({ default: EMPTY_OBJECT }),
    started_at: timestamp({ notNull: true, default: CLOCK }),
    finished_at: timestamp(),
  },
  {
    indexes: [
      ['workspace_id', 'started_at'],
      { name: 'agent_runs_running_started_at', on: ['started_at'], where: "status = 'running'" },
      ['conversation_id', 'started_at'],
    ],
  },
)

/** A tool that a run called. */
export const agentToolCalls = defineTable(
  'agent_tool_calls',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    agent_run_id: uuid({ notNull: true, references: toTable('agent_runs', 'cascade') }),
    workspace_id: uuid({ notNull: true, references: toTable('workspaces', 'cascade') }),
    tool_name: text({ notNull: true }),
    /** The model provider's name for it. */
    provider_tool_call_id: varchar(512),
    /** read, tier1 or tier2 */
    tier: text({ notNull: true }),
    /** awaiting_host while a tool runs on the user's device. */
    status: text({ notNull: true }),
    /** Above 0 for the calls that one step makes at once. */
    parallel_index: integer({ notNull: true, default: 0 }),
    args_json: jsonb({ notNull: true }),
    result_json: jsonb(),
    error_code: text(),
    started_at: timestamp({ notNull: true, default: CLOCK }),
    finished_at: timestamp(),
  },
  {
    indexes: [
      {
        name: 'agent_tool_calls_provider_call_uq',
        on: ['agent_run_id', 'provider_tool_call_id'],
        unique: true,
        where: 'provider_tool_call_id IS NOT NULL',
      },
      ['agent_run_id', 'parallel_index'],
      ['tool_name', 'started_at'],
    ],
  },
)
