// Times are milliseconds since 1970.

/** Changes that wait for the server. */
export const OUTBOX_TABLE_DDL = `
CREATE TABLE IF NOT EXISTS _outbox (
  id TEXT PRIMARY KEY,
  idempotency_key TEXT NOT NULL,
  op TEXT NOT NULL,
  payload JSONB NOT NULL,
  workspace_id TEXT NOT NULL,
  attempts INTEGER NOT NULL DEFAULT 0,
  next_retry_at BIGINT NOT NULL,
  last_error TEXT,
  last_error_at BIGINT,
  status TEXT NOT NULL DEFAULT 'pending',
  log_id BIGINT,
  created_at BIGINT NOT NULL,
  updated_at BIGINT NOT NULL,
  CONSTRAINT _outbox_idempotency_key_key UNIQUE (idempotency_key),
  CONSTRAINT _outbox_status_check CHECK (status IN ('pending', 'syncing', 'synced', 'failed'))
);
`
/**
 * The first index finds due rows by time whatever their status. The second puts status first, so a
 * query for one status and a time limit reads a single run of entries already in order of time:
 * with status 'pending' and a limit of 5000, rows at 1000 and 4000 come out in that order and one
 * at 9000 is not reached. These statements need _outbox to exist, so they run after
 * OUTBOX_TABLE_DDL. IF NOT EXISTS looks at the name alone; changing the columns under the same
 * name leaves an existing store's index as it is.
 */
export const OUTBOX_INDEXES_DDL = `
CREATE INDEX IF NOT EXISTS _outbox_next_retry_idx ON _outbox (next_retry_at);
CREATE INDEX IF NOT EXISTS _outbox_status_idx ON _outbox (status, next_retry_at);
`

/** Changes that the server merged or refused. */
export const CONFLICT_LOG_TABLE_DDL = `
CREATE TABLE IF NOT EXISTS _conflict_log (
  id TEXT PRIMARY KEY,
  kind TEXT NOT NULL,
  op TEXT NOT NULL,
  table_name TEXT NOT NULL,
  row_id TEXT NOT NULL,
  ts BIGINT NOT NULL,
  dropped_payload JSONB,
  CONSTRAINT _conflict_log_kind_check CHECK (kind IN ('merge', 'rejection'))
);
CREATE INDEX IF NOT EXISTS _conflict_log_ts_idx ON _conflict_log (ts DESC);
`

/** For each group, the assistant's latest attempt to fill it. */
export const GROUP_FILL_TURNS_TABLE_DDL = `
CREATE TABLE IF NOT EXISTS _group_fill_turns (
  user_id TEXT NOT NULL,
  workspace_id TEXT NOT NULL,
  group_id TEXT NOT NULL,
  turn_id TEXT NOT NULL,
  instruction TEXT NOT NULL,
  started_at BIGINT NOT NULL,
  conversation_id TEXT,
  status TEXT NOT NULL CHECK (status IN ('pending', 'completed', 'held', 'failed')),
  error TEXT,
  observation TEXT CHECK (observation IN ('matched', 'empty', 'no_change', 'held')),
  verification_error TEXT,
  PRIMARY KEY (user_id, workspace_id, group_id)
);
`
