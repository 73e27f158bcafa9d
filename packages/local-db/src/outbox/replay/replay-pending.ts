import type { AccountScope } from '../../engine/admission/account-scope.ts'
import { asError } from '../../engine/as-error.ts'
import type { LocalDbTransaction } from '../../engine/local-db.ts'
import type { StructuredLogger } from '../../engine/logging/logger.ts'
import { protectRows } from '../../replication/rows/protect-rows.ts'
import { tableKey } from '../../replication/table-key.ts'
import { isMemberChange } from '../groups/group-command.ts'
import { findOperation } from '../operations/catalogue.ts'
import type { DeliveredRows, LocalMutationContext } from '../operations/operation.ts'
import { ABOUT_WHOLE_TABLES } from '../queue/about-whole-tables.ts'
import { findUndoneMemberChanges } from './undone-member-changes.ts'

/**
 * Makes waiting changes again over delivered rows: those that touch one of them, and all later ones that share a row with
 * these. A change that can't be made again is left out, and keeps nothing else from being written.
 */
export async function replayPendingIntents(
  transaction: LocalDbTransaction,
  delivered: DeliveredRows,
  { userId, workspaceId, logger }: AccountScope & { logger: StructuredLogger },
) {
  if (!(await isAnyTouched(transaction, delivered, workspaceId))) return
  const { table, ids } = delivered
  const changed = new Set(ids.map(id => nameOf({ table, id }, { workspaceId })))
  const isAboutAll = ({ op }: Intent) => ABOUT_WHOLE_TABLES[table]?.includes(op) ?? false

  async function replay(intent: Intent) {
    const context = { userId, workspaceId, localDb: transaction, intentCreatedAt: intent.created_at, delivered }
    await transaction.exec('SAVEPOINT replay')
    try {
      for (const row of await replayLocalIntent(context, intent)) changed.add(nameOf(row, context))
    } catch (error) {
      await transaction.exec('ROLLBACK TO replay')
      logger.warn('outbox.replay-failed', { op: intent.op, error: asError(error).message })
    }
    await transaction.exec('RELEASE replay')
  }

  const waiting = await readWaiting(transaction, workspaceId)
  for (const intent of waiting) {
    if (isMemberChange(intent)) continue
    const isUndone = isAboutAll(intent) || intent.touched.some(name => changed.has(name))
    if (!isUndone) continue
    for (const name of intent.touched) changed.add(name)
    await replay(intent)
  }
  // Changes of members come last: they need their group, and are left out when that was deleted.
  const memberChanges = waiting.filter(intent => isMemberChange(intent) && isAboutAll(intent))
  if (memberChanges.length === 0) return
  const undone = await findUndoneMemberChanges(transaction, memberChanges)
  for (const intent of memberChanges) if (undone.has(intent.id)) await replay(intent)
}

/** Makes a change again. Returns the rows that it reaches now and did not before. */
async function replayLocalIntent(context: LocalMutationContext, { id, op, touched }: Intent) {
  const operation = findOperation(op)
  if (!operation) throw new Error(`Pending ${op} requires its domain reconciliation`)
  const { rows } = await context.localDb.query<{ payload: unknown }>('SELECT payload FROM _outbox WHERE id = $1', [id])
  const input = operation.schema.parse(rows[0]?.payload)
  await operation.apply(context, input)
  // By now it can be about more rows than when the user made it.
  const known = new Set(touched)
  const more = (await operation.targets(input, context)).filter(row => !known.has(nameOf(row, context)))
  if (more.length > 0) await protectRows(context.localDb, more, id, context)
  return more
}

/** Nearly always nothing waits, and this is all there is to do. */
async function isAnyTouched(transaction: LocalDbTransaction, { table, ids }: DeliveredRows, workspaceId: string) {
  const { rows } = await transaction.query<{ is_touched: boolean }>(
    `SELECT EXISTS (SELECT FROM _sync_protected_rows WHERE table_name = $1 AND row_id = ANY ($2))
       OR EXISTS (SELECT FROM _outbox WHERE op = ANY ($3)) AS is_touched`,
    [tableKey(workspaceId, table), ids, ABOUT_WHOLE_TABLES[table] ?? []],
  )
  return rows[0]!.is_touched
}

/** A change on which the server hasn't decided. */
interface Intent {
  id: string
  op: string
  created_at: number
  /** Names of its rows. */
  touched: string[]
}

const nameOf = ({ table, id }: { table: string; id: string }, { workspaceId }: { workspaceId: string }) =>
  `${tableKey(workspaceId, table)} ${id}`

/** Without their payloads, which can be megabytes of a draft. */
async function readWaiting(transaction: LocalDbTransaction, workspaceId: string) {
  const { rows: waiting } = await transaction.query<Intent>(
    `SELECT _outbox.id, op, _outbox.created_at, coalesce(touched, '{}') AS touched
     FROM _outbox JOIN _outbox_submissions ON operation_id = _outbox.id LEFT JOIN (
       SELECT operation_id, array_agg(table_name || ' ' || row_id) AS touched FROM _sync_protected_rows GROUP BY 1
     ) AS protected USING (operation_id)
     WHERE _outbox.workspace_id = $1 AND status <> 'failed' AND outcome IS NULL ORDER BY _outbox.id`,
    [workspaceId],
  )
  return waiting
}
