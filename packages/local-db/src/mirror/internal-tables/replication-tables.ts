// What replication knows of its own progress. A `table_name` here is a workspace's id, a colon and the table's name.

/** Slices that a screen has asked for. */
export const SYNC_REQUESTS_DDL = `
CREATE TABLE IF NOT EXISTS _sync_requests (
  table_name TEXT NOT NULL,
  acquisition TEXT NOT NULL,
  requested_at TIMESTAMPTZ NOT NULL,
  error TEXT,
  PRIMARY KEY (table_name, acquisition)
);
`

export const SYNC_DELIVERY_DDL = `
CREATE TABLE IF NOT EXISTS _sync_streams (
  table_name TEXT PRIMARY KEY,
  handle TEXT NOT NULL,
  offset_value TEXT NOT NULL
);
CREATE TABLE IF NOT EXISTS _sync_snapshots (
  table_name TEXT NOT NULL,
  mark TEXT NOT NULL,
  metadata JSONB NOT NULL,
  ids JSONB NOT NULL,
  range JSONB,
  PRIMARY KEY (table_name, mark)
);
CREATE TABLE IF NOT EXISTS _sync_coverage (
  table_name TEXT NOT NULL,
  acquisition TEXT NOT NULL,
  value JSONB NOT NULL,
  fresh BOOLEAN NOT NULL DEFAULT true,
  PRIMARY KEY (table_name, acquisition)
);
CREATE TABLE IF NOT EXISTS _sync_protected_rows (
  table_name TEXT NOT NULL,
  row_id TEXT NOT NULL,
  operation_id TEXT NOT NULL,
  PRIMARY KEY (table_name, row_id, operation_id)
);
CREATE TABLE IF NOT EXISTS _sync_reconciliation (
  table_name TEXT NOT NULL,
  row_id TEXT NOT NULL,
  PRIMARY KEY (table_name, row_id)
);
CREATE TABLE IF NOT EXISTS _sync_revocations (
  user_id UUID NOT NULL,
  workspace_id UUID NOT NULL,
  observed_at TIMESTAMPTZ NOT NULL,
  PRIMARY KEY (user_id, workspace_id)
);
CREATE TABLE IF NOT EXISTS _outbox_submissions (
  operation_id TEXT PRIMARY KEY,
  idempotency_key TEXT NOT NULL UNIQUE,
  user_id UUID NOT NULL,
  workspace_id UUID NOT NULL,
  family TEXT NOT NULL,
  submitted_payload JSONB NOT NULL,
  affected_rows JSONB NOT NULL,
  created_at BIGINT NOT NULL,
  transport_key TEXT NOT NULL UNIQUE,
  transport_payload JSONB NOT NULL,
  transport_targets JSONB NOT NULL,
  accepted BOOLEAN NOT NULL DEFAULT false,
  outcome JSONB
);
`

/** Asked for again though the slice is there. */
export const SYNC_REQUEST_REFRESH_DDL = `
ALTER TABLE _sync_requests ADD COLUMN IF NOT EXISTS force_refresh BOOLEAN NOT NULL DEFAULT false;
`

/** SQL of the digest under which an acquisition's text is found: the text itself can be too long for an index. */
export const acquisitionHashSql = (expression: string) => `sha256(convert_to(${expression}, 'UTF8'))`

export const SYNC_ACQUISITION_STORAGE_DDL = ['_sync_requests', '_sync_coverage']
  .map(
    table => `
ALTER TABLE ${table} ADD COLUMN acquisition_hash BYTEA;
UPDATE ${table} SET acquisition_hash = ${acquisitionHashSql('acquisition')};
ALTER TABLE ${table}
  ALTER COLUMN acquisition_hash SET NOT NULL,
  ADD CONSTRAINT ${table}_acquisition_hash_check CHECK (acquisition_hash = ${acquisitionHashSql('acquisition')}),
  DROP CONSTRAINT ${table}_pkey,
  ADD CONSTRAINT ${table}_pkey PRIMARY KEY (table_name, acquisition_hash);
`,
  )
  .join('')

/** Nobody reads it any more; a rebuilt mirror empties it. */
export const SYNC_POSITION_TABLE_DDL = `
CREATE TABLE IF NOT EXISTS _sync_position (
  workspace_id TEXT NOT NULL,
  scope TEXT NOT NULL,
  window_lo BIGINT NOT NULL DEFAULT 0,
  window_hi BIGINT NOT NULL DEFAULT 0,
  log_id BIGINT NOT NULL DEFAULT 0,
  schema_epoch INTEGER NOT NULL DEFAULT 2,
  last_pull_at BIGINT,
  last_error TEXT,
  last_error_at BIGINT,
  PRIMARY KEY (workspace_id, scope)
);
`
