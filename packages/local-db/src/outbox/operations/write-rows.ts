import { quoteIdentifier } from '../../engine/statements/quote-identifier.ts'
import type { TableDeclaration } from '../../schema/table-declaration.ts'
import type { NewRowOf } from '../../schema/table-row.ts'
import type { LocalMutationContext } from './operation.ts'

/** What every change writes by itself. */
type Stamped = 'user_id' | 'workspace_id' | 'created_at' | 'updated_at' | 'sync_version'

/** Adds a row of the user's, unless there is one with its id. */
export async function insertRow<Table extends TableDeclaration>(
  { localDb, userId, workspaceId, intentCreatedAt }: LocalMutationContext,
  table: Table,
  row: Omit<NewRowOf<Table>, Stamped>,
) {
  const at = new Date(intentCreatedAt)
  const whole = { ...row, user_id: userId, workspace_id: workspaceId, created_at: at, updated_at: at }
  const { names, values } = parametersOf(table, whole)
  await localDb.query(
    `INSERT INTO ${table.name} (${names.join(', ')}) VALUES (${names.map((_, i) => `$${i + 1}`).join(', ')})
     ON CONFLICT (id) DO NOTHING`,
    values,
  )
}

/**
 * Changes those of the user's rows that have one of the ids and meet the condition, in one statement. Columns without a
 * value stay. Returns how many rows it has changed.
 */
export async function updateRows<Table extends TableDeclaration>(
  { localDb, userId, workspaceId, intentCreatedAt }: LocalMutationContext,
  table: Table,
  ids: readonly string[],
  changes: { [Name in keyof Omit<NewRowOf<Table>, Stamped>]?: NewRowOf<Table>[Name] | undefined },
  condition = 'true',
): Promise<number> {
  const { names, values } = parametersOf(table, { ...changes, updated_at: new Date(intentCreatedAt) })
  const assignments = names.map((name, i) => `${name} = $${i + 4}`)
  if ('sync_version' in table.columns) assignments.push('sync_version = sync_version + 1')
  const { rows } = await localDb.query(
    `UPDATE ${table.name} SET ${assignments.join(', ')}
     WHERE id = ANY ($1::uuid[]) AND user_id = $2 AND workspace_id = $3 AND (${condition}) RETURNING id`,
    [ids, userId, workspaceId, ...values],
  )
  return rows.length
}

export async function deleteRow(
  { localDb, userId, workspaceId }: LocalMutationContext,
  table: TableDeclaration,
  id: string,
  condition = 'true',
) {
  await localDb.query(
    `DELETE FROM ${table.name} WHERE id = $1 AND user_id = $2 AND workspace_id = $3 AND (${condition})`,
    [id, userId, workspaceId],
  )
}

function parametersOf(table: TableDeclaration, row: object) {
  const cells = Object.entries(row).filter(([, value]) => value !== undefined)
  return {
    names: cells.map(([name]) => quoteIdentifier(name)),
    values: cells.map(([name, value]) => {
      const isJson = table.columns[name]?.type.kind === 'jsonb' && value !== null
      return isJson ? JSON.stringify(value) : value
    }),
  }
}
