/*
 * Builds the SQL that takes the internal tables, those whose names begin with `_`, from one
 * version to the next. Nothing is run here: `applyLocalSchema` executes the steps a store still
 * lacks, in order and in its own transaction, and `digestNewStore` executes all of them in an
 * empty database. Both ways must end in the same tables, because the result is compared with
 * `INTERNAL_CATALOG_DIGEST`; a step that changes a table therefore needs a new digest as well.
 */
import { quoteLiteral } from '../../schema/column-sql.ts'
import { INTELLIGENCE_TABLES } from '../upgrade/retirements.ts'
import { FEED_READ_INDEX_DDL } from './feed-read-index-table.ts'
import {
  CONFLICT_LOG_TABLE_DDL,
  GROUP_FILL_TURNS_TABLE_DDL,
  OUTBOX_INDEXES_DDL,
  OUTBOX_TABLE_DDL,
} from './outbox-tables.ts'
import {
  SYNC_ACQUISITION_STORAGE_DDL,
  SYNC_DELIVERY_DDL,
  SYNC_POSITION_TABLE_DDL,
  SYNC_REQUEST_REFRESH_DDL,
  SYNC_REQUESTS_DDL,
} from './replication-tables.ts'

/**
 * PostgreSQL has no IF NOT EXISTS for adding a constraint, so the block swallows the error of one
 * that is there. A repeated CHECK raises `duplicate_object`; a repeated UNIQUE can raise
 * `duplicate_table`, because its index is a relation with the same name. `constraint` begins with
 * the constraint's name, and that name alone decides: an existing one with another definition
 * stays as it is.
 */
const addConstraint = (table: string, constraint: string) => `
DO $$ BEGIN
  ALTER TABLE ${table} ADD CONSTRAINT ${constraint};
EXCEPTION WHEN duplicate_object OR duplicate_table THEN NULL;
END $$;
`

/** The internal tables are older than their versions: whatever is there already stays. */
const ADOPT_FIRST_TABLES = `
${OUTBOX_TABLE_DDL}
ALTER TABLE _outbox
  ADD COLUMN IF NOT EXISTS idempotency_key TEXT,
  ADD COLUMN IF NOT EXISTS last_error_at BIGINT,
  ADD COLUMN IF NOT EXISTS status TEXT NOT NULL DEFAULT 'pending',
  ADD COLUMN IF NOT EXISTS log_id BIGINT,
  ADD COLUMN IF NOT EXISTS updated_at BIGINT;
UPDATE _outbox SET idempotency_key = id WHERE idempotency_key IS NULL;
UPDATE _outbox SET updated_at = created_at WHERE updated_at IS NULL;
ALTER TABLE _outbox ALTER COLUMN idempotency_key SET NOT NULL, ALTER COLUMN updated_at SET NOT NULL;
${addConstraint('_outbox', '_outbox_idempotency_key_key UNIQUE (idempotency_key)')}
${addConstraint('_outbox', `_outbox_status_check CHECK (status IN ('pending', 'syncing', 'synced', 'failed'))`)}
${OUTBOX_INDEXES_DDL}
DROP INDEX IF EXISTS _outbox_coalesce_idx;
ALTER TABLE _outbox DROP COLUMN IF EXISTS coalesce_key;
${CONFLICT_LOG_TABLE_DDL}
${addConstraint('_conflict_log', `_conflict_log_kind_check CHECK (kind IN ('merge', 'rejection'))`)}
${addConstraint('_schema_version', '_schema_version_singleton_check CHECK (id = 1)')}
DROP TABLE IF EXISTS _sync_meta;
`

/**
 * Takes the part after the first colon, so a `table_name` of the form `a:b` is judged by `b`. A
 * name without a colon matches none of the tables.
 */
const ofRetiredTable = `split_part(table_name, ':', 2) IN (${INTELLIGENCE_TABLES.map(quoteLiteral).join(', ')})`
/**
 * The outer parentheses hold the OR together wherever this is inserted. A `snooze.create` is
 * retired only for a `briefing_item`; with another or no `entityType` it stays in the outbox. `op`
 * and `payload` are unqualified, so `_outbox_submissions`, which is joined below, must not have
 * columns of these names. The deletes that follow find their ids through `_outbox`, so its own
 * rows have to go last.
 */
const retiredOperation = `(op IN ('action.snooze', 'action.complete', 'action.dismiss', 'briefing.dismiss')
  OR (op = 'snooze.create' AND payload ->> 'entityType' = 'briefing_item'))`

/** Nobody can carry out these changes any more. They move to the conflict log, whole. */
const RETIRE_INTELLIGENCE = `
INSERT INTO _conflict_log (id, kind, op, table_name, row_id, ts, dropped_payload)
SELECT 'retired:' || _outbox.id, 'rejection', op, op, _outbox.id, _outbox.updated_at, jsonb_build_object(
  'op', jsonb_build_object('id', _outbox.id, 'op', op, 'payload', payload, 'workspaceId', _outbox.workspace_id),
  'retired', true,
  'original', to_jsonb(_outbox),
  'submission', to_jsonb(_outbox_submissions)
)
FROM _outbox LEFT JOIN _outbox_submissions ON operation_id = _outbox.id
WHERE ${retiredOperation}
ON CONFLICT (id) DO NOTHING;
DELETE FROM _sync_protected_rows WHERE operation_id IN (SELECT id FROM _outbox WHERE ${retiredOperation});
DELETE FROM _outbox_submissions WHERE operation_id IN (SELECT id FROM _outbox WHERE ${retiredOperation});
DELETE FROM _outbox WHERE ${retiredOperation};
DELETE FROM _sync_streams;
DELETE FROM _sync_snapshots;
DELETE FROM _sync_coverage;
DELETE FROM _sync_requests;
DROP TABLE IF EXISTS _sync_action_dependencies, _sync_publication_members, _sync_publications CASCADE;
DROP TABLE IF EXISTS _action_view_prefix_receipts, _action_view_publication_memberships, _action_view_publications CASCADE;
DROP TABLE IF EXISTS _home_bootstrap_state_proofs, _home_bootstrap_memberships, _home_bootstrap_row_proofs,
  _home_bootstrap_receipts, _action_projection_barriers CASCADE;
DELETE FROM _sync_protected_rows WHERE ${ofRetiredTable};
DELETE FROM _sync_reconciliation WHERE ${ofRetiredTable};
`

/**
 * The steps of the internal tables: the one at index n brings a store from version n to n + 1. Tables that a later step
 * drops are not created here any more, so some steps have nothing left to do.
 */
export const LOCAL_SCHEMA_MIGRATIONS: readonly { id: string; sql: string }[] = [
  { id: 'v1-adopt-pre-p1-durable-machinery', sql: ADOPT_FIRST_TABLES },
  {
    id: 'v2-action-projection-barriers-and-epoch-reset',
    sql: `DROP TABLE IF EXISTS _sync_position CASCADE; ${SYNC_POSITION_TABLE_DDL}`,
  },
  { id: 'v3-home-working-set-receipts', sql: '' },
  { id: 'v4-home-current-snapshot-receipts', sql: '' },
  { id: 'v5-verified-action-view-publications', sql: '' },
  { id: 'v6-durable-group-fill-observation', sql: GROUP_FILL_TURNS_TABLE_DDL },
  { id: 'v7-foreground-action-prefix-receipts', sql: '' },
  { id: 'v8-sync-progress-in-existing-store', sql: SYNC_DELIVERY_DDL },
  { id: 'v9-feature-acquisition-requests', sql: SYNC_REQUESTS_DDL },
  { id: 'v10-typed-pending-intent-replay', sql: 'DROP TABLE IF EXISTS _sync_deferred_rows;' },
  {
    id: 'v11-normalized-action-members-and-explicit-refresh',
    sql: FEED_READ_INDEX_DDL + SYNC_REQUEST_REFRESH_DDL,
  },
  { id: 'v12-bounded-acquisition-storage', sql: SYNC_ACQUISITION_STORAGE_DDL },
  { id: 'v13-retire-intelligence-delivery', sql: RETIRE_INTELLIGENCE },
]

/**
 * Thirteen entries make version 13. A store records just this number, so a step's place in the
 * list is its identity: new steps go at the end, and the empty ones have to stay. Removing v3
 * would shift the later steps, and a store at version 11 would then start with v13 and miss v12.
 */
export const LOCAL_SCHEMA_VERSION = LOCAL_SCHEMA_MIGRATIONS.length
