/*
 * Removes a workspace from the local store in one transaction, so that it is either gone and
 * marked or untouched. After checking that the store belongs to the user, it sorts the conflict
 * log, then empties the mirrored tables by their registered scope column and the internal tables
 * by the columns they turn out to have. The mark is written last, because the step before it also
 * clears the table of marks.
 */
import type { LocalDb, LocalDbTransaction } from '../local-db.ts'
import { quoteIdentifier } from '../statements/quote-identifier.ts'
import { type AccountScope, assertScope } from './account-scope.ts'

/** By table name: which rows of the mirrored tables belong to a workspace. */
export type TableScopes = Readonly<Record<string, { scopeKind: 'workspace' | 'account'; scopeColumn: string }>>

/**
 * Deletes all that the store holds of a workspace, unsent changes included, and leaves a mark that refuses the
 * workspace until the server admits the user again. `db` must not be guarded by the fence that brought this about.
 */
export async function purgeRevokedWorkspace(
  db: Pick<LocalDb, 'transaction'>,
  scope: AccountScope,
  tables: TableScopes,
) {
  // Checked before a transaction is opened, so a malformed scope touches nothing.
  assertScope(scope)
  await db.transaction(async transaction => {
    // A store of another account, or one without an owner, is left as it is, and the call still
    // succeeds.
    if (!(await belongsTo(transaction, scope.userId))) return
    const columns = await readColumns(transaction)
    await purgeConflicts(transaction, scope, tables)
    await purgeMirror(transaction, scope, tables, columns)
    await purgeInternalTables(transaction, scope, columns)
    await markRevoked(transaction, scope)
  })
}

async function belongsTo(transaction: LocalDbTransaction, userId: string) {
  const { rows } = await transaction.query<{ owner_user_id: string | null }>(
    'SELECT owner_user_id FROM _schema_version WHERE id = 1',
  )
  // A missing version row gives undefined and an unowned store null; neither equals a user id.
  return rows[0]?.owner_user_id === userId
}

/**
 * Maps each ordinary table of the public schema to its live columns. Stores differ in which tables
 * they have, so later steps look here before they name one. `attnum > 0` leaves out the system
 * columns.
 */
async function readColumns(transaction: LocalDbTransaction) {
  const { rows } = await transaction.query<{ table: string; columns: string[] }>(
    `SELECT relname AS table, array_agg(attname::text) AS columns
     FROM pg_class JOIN pg_attribute ON attrelid = pg_class.oid AND attnum > 0 AND NOT attisdropped
     WHERE relnamespace = 'public'::regnamespace AND relkind = 'r'
     GROUP BY relname`,
  )
  return new Map(rows.map(({ table, columns }) => [table, new Set(columns)]))
}

/**
 * The log of conflicts holds changes of all workspaces, each with the row or the operation that was dropped. Those that
 * name no workspace may be a user's only copy: they move to a table of their own.
 */
async function purgeConflicts(transaction: LocalDbTransaction, scope: AccountScope, tables: TableScopes) {
  await transaction.exec(`
    CREATE SCHEMA IF NOT EXISTS zenqo_recovery;
    CREATE TABLE IF NOT EXISTS zenqo_recovery.unattributed_work (
      owner_user_id uuid NOT NULL,
      table_name text NOT NULL,
      row_id text NOT NULL,
      value jsonb NOT NULL,
      PRIMARY KEY (owner_user_id, table_name, row_id)
    )`)
  // Tells the query which payload field holds the workspace of each table. Account tables map to
  // null, so their merge conflicts name no workspace and are moved aside rather than deleted for
  // good.
  const workspaceColumns = Object.fromEntries(
    Object.entries(tables).map(([table, { scopeKind, scopeColumn }]) => [
      table,
      scopeKind === 'workspace' ? scopeColumn : null,
    ]),
  )
  // Each entry gets a workspace from its payload, or null. This workspace's entries are deleted; a
  // null or malformed id such as 'W1' is deleted and copied to the recovery table; a well-formed
  // id of another workspace stays. `IS NOT TRUE` is needed because a null id makes the pattern
  // test null, not false. A rejection counts as attributed only if its operation and row id agree
  // with the log entry.
  await transaction.query(
    `WITH conflicts AS (
       SELECT id, CASE
           WHEN kind = 'merge' THEN dropped_payload ->> ($3::jsonb ->> table_name)
           WHEN kind = 'rejection' AND table_name = op AND operation ->> 'op' = op AND operation ->> 'id' = row_id
             THEN operation ->> 'workspaceId'
         END AS workspace_id
       FROM _conflict_log, LATERAL (
         SELECT CASE jsonb_typeof(dropped_payload -> 'op')
           WHEN 'object' THEN dropped_payload -> 'op' ELSE dropped_payload
         END AS operation
       ) AS dropped
     ), removed AS (
       DELETE FROM _conflict_log USING conflicts
       WHERE _conflict_log.id = conflicts.id AND (
         conflicts.workspace_id = $2
         OR (conflicts.workspace_id ~ '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$') IS NOT TRUE
       )
       RETURNING conflicts.workspace_id, to_jsonb(_conflict_log) AS value
     )
     INSERT INTO zenqo_recovery.unattributed_work
     SELECT $1::uuid, '_conflict_log', value ->> 'id', value FROM removed WHERE workspace_id IS DISTINCT FROM $2
     ON CONFLICT DO NOTHING`,
    [scope.userId, scope.workspaceId, JSON.stringify(workspaceColumns)],
  )
}

type Columns = ReadonlyMap<string, ReadonlySet<string>>

async function purgeMirror(
  transaction: LocalDbTransaction,
  { workspaceId }: AccountScope,
  tables: TableScopes,
  columns: Columns,
) {
  for (const [table, { scopeKind, scopeColumn }] of Object.entries(tables)) {
    // Account rows are not tied to one workspace, so they survive its loss.
    if (scopeKind === 'account') continue
    // Throwing undoes the steps before it as well: a partial purge must not pass for a finished
    // one.
    if (!columns.has(table)) throw new Error('Released mirror is missing a registered table')
    // Identifiers cannot be sent as parameters, so they are quoted into the statement.
    const [from, column] = [quoteIdentifier(table), quoteIdentifier(scopeColumn)]
    await transaction.query(`DELETE FROM ${from} WHERE ${column} = $1::uuid`, [workspaceId])
  }
}

async function purgeInternalTables(transaction: LocalDbTransaction, { workspaceId }: AccountScope, columns: Columns) {
  for (const [table, names] of columns) {
    // The pattern admits only lowercase letters and underscores, so the name can go into the SQL
    // unquoted: `_outbox` passes, `contacts` does not. The column is cast to text, so the
    // comparison works for uuid and text columns alike.
    if (/^_[a-z_]+$/.test(table) && names.has('workspace_id')) {
      await transaction.query(`DELETE FROM ${table} WHERE workspace_id::text = $1`, [workspaceId])
    }
    // Here `table_name` values can start with the workspace id and a colon. The colon is part of
    // the prefix, so only whole ids match.
    if (/^_sync_[a-z_]+$/.test(table) && names.has('table_name')) {
      await transaction.query(`DELETE FROM ${table} WHERE starts_with(table_name, $1)`, [`${workspaceId}:`])
    }
  }
  // Only a store that has yet to be upgraded still has this table.
  if (columns.has('_sync_meta')) await transaction.exec('DELETE FROM _sync_meta')
}

/**
 * A repeated purge moves `observed_at` forward instead of failing on the primary key. The table is
 * created here if the store does not have it yet.
 */
async function markRevoked(transaction: LocalDbTransaction, { userId, workspaceId }: AccountScope) {
  await transaction.exec(`
    CREATE TABLE IF NOT EXISTS _sync_revocations (
      user_id uuid NOT NULL,
      workspace_id uuid NOT NULL,
      observed_at timestamptz NOT NULL,
      PRIMARY KEY (user_id, workspace_id)
    )`)
  await transaction.query(
    `INSERT INTO _sync_revocations VALUES ($1, $2, now())
     ON CONFLICT (user_id, workspace_id) DO UPDATE SET observed_at = excluded.observed_at`,
    [userId, workspaceId],
  )
}
