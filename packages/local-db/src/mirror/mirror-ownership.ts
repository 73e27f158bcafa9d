/*
 * Settles whether a store without an owner can be given to a user, and writes the user's id into
 * the version record if so. Two passes over the tables gather the proof: the first collects the
 * owners named in rows and the workspaces tied to the user, the second compares workspace ids with
 * those. The second pass needs ownWorkspaces complete, so the passes cannot be merged. Every
 * refusal throws before the update.
 */
import { quoteIdentifier } from '../engine/statements/quote-identifier.ts'
import { isMirrorTable } from './catalog/read-catalog.ts'
import { LocalSchemaError } from './local-schema-error.ts'
import type { SqlRunner } from '../engine/sql-runner.ts'

/**
 * A store has one account's data. One that names no owner yet becomes the user's, unless a row in it points to another
 * user, or nothing shows whose its rows are.
 */
export async function claimMirrorOwnership(transaction: SqlRunner, owner: string | null, userId: string) {
  if (owner === userId) return
  if (owner !== null) {
    throw new LocalSchemaError('LOCAL_SCHEMA_FOREIGN_OWNER', 'the local workspace belongs to another account')
  }
  await assertRowsBelongTo(transaction, userId)
  await transaction.query('UPDATE _schema_version SET owner_user_id = $1 WHERE id = 1', [userId])
}

async function assertRowsBelongTo(transaction: SqlRunner, userId: string) {
  const tables = await readIdColumns(transaction)
  const owners = new Set<string>()
  const ownWorkspaces = new Set<string | null>()
  for (const [table, columns] of tables) {
    if (!isMirrorTable(table)) continue
    for (const ownerColumn of ['user_id', 'owner_id']) {
      if (!columns.has(ownerColumn)) continue
      for (const { owner, workspaceId } of await readOwners(transaction, table, ownerColumn, columns)) {
        // The other members of a team own nothing here.
        if (table === 'workspace_members' && owner !== userId) continue
        owners.add(owner)
        // This can add null, for a row without a workspace. It has no effect, since the second
        // pass leaves null workspace ids out.
        if (owner === userId) ownWorkspaces.add(workspaceId)
      }
    }
  }
  if (owners.size > 1) refuse('the local workspace contains mixed account ownership evidence')
  if (owners.size === 1 && !owners.has(userId)) refuse('the local workspace owner cannot be safely attributed')

  // isMirrorTable is not asked here, so a waiting change in _outbox counts too: with only 'mine'
  // proven, a row for 'yours' is refused.
  for (const [table, columns] of tables) {
    if (!columns.has('workspace_id')) continue
    const { rows } = await transaction.query<{ id: string }>(
      `SELECT DISTINCT workspace_id::text AS id FROM ${quoteIdentifier(table)} WHERE workspace_id IS NOT NULL`,
    )
    if (rows.some(({ id }) => !ownWorkspaces.has(id))) {
      refuse('the local workspace contains rows whose account cannot be verified')
    }
  }
  if (tables.has('message_triage') && (await hasDetachedTriage(transaction))) {
    refuse('the local workspace contains detached rows whose account cannot be verified')
  }
  // Rows that name neither owner nor workspace, such as a lone stream handle, get past the checks
  // above. Without this one they would go to whoever opens the store first.
  if (owners.size === 0 && (await hasAnyRows(transaction, tables.keys()))) {
    refuse('the local workspace contains account data whose owner cannot be verified')
  }
}

function refuse(message: string): never {
  throw new LocalSchemaError('LOCAL_SCHEMA_OWNER_UNATTRIBUTED', message)
}

/** All tables that ever had a row, each with the columns that can tell whose a row is. */
async function readIdColumns(transaction: SqlRunner) {
  // The left join keeps tables that have none of the three columns. Their aggregate is a list with
  // one NULL, which array_remove turns into an empty list, so they still count for hasAnyRows.
  const { rows } = await transaction.query<{ table: string; columns: string[] }>(
    `SELECT relname AS table, array_remove(array_agg(attname::text), NULL) AS columns
     FROM pg_class LEFT JOIN pg_attribute
       ON attrelid = pg_class.oid AND attname IN ('user_id', 'owner_id', 'workspace_id') AND NOT attisdropped
     WHERE relnamespace = 'public'::regnamespace AND relkind = 'r' AND pg_relation_size(pg_class.oid) > 0
     GROUP BY relname`,
  )
  return new Map(rows.map(({ table, columns }) => [table, new Set(columns)]))
}

async function readOwners(transaction: SqlRunner, table: string, ownerColumn: string, columns: ReadonlySet<string>) {
  // A row of workspaces is itself the workspace, so its id is taken. The casts to text let UUID
  // and text columns be compared with userId as strings.
  const workspace = table === 'workspaces' ? 'id' : columns.has('workspace_id') ? 'workspace_id' : 'NULL'
  const { rows } = await transaction.query<{ owner: string; workspaceId: string | null }>(
    `SELECT DISTINCT ${ownerColumn}::text AS owner, ${workspace}::text AS "workspaceId"
     FROM ${quoteIdentifier(table)} WHERE ${ownerColumn} IS NOT NULL`,
  )
  return rows
}

/** Older mirrors have these rows, which name nobody: they belong to the owner of their mail. */
async function hasDetachedTriage(transaction: SqlRunner): Promise<boolean> {
  const { rows } = await transaction.query(
    `SELECT FROM message_triage AS triage
     WHERE NOT EXISTS (SELECT FROM mailbox_messages WHERE id::text = triage.message_id::text) LIMIT 1`,
  )
  return rows.length > 0
}

/** Leaves out the version record, which every store has. */
export async function hasAnyRows(transaction: SqlRunner, tables: Iterable<string>): Promise<boolean> {
  for (const table of tables) {
    if (table === '_schema_version') continue
    const { rows } = await transaction.query(`SELECT FROM ${quoteIdentifier(table)} LIMIT 1`)
    if (rows.length > 0) return true
  }
  return false
}
