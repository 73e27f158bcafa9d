import type { SqlRunner } from '../../engine/sql-runner.ts'
import { tableKey } from '../../replication/table-key.ts'
import { ORDERED_SQL, type OutboxOp } from '../queue/outbox-op.ts'
import {
  distinct,
  type GroupCommand,
  GROUP_OPERATIONS,
  groupCommandTargets,
  parseGroupCommand,
} from './group-command.ts'
import type { GroupRecovery } from './group-recovery.ts'

/**
 * When the server has another group in the place of the one that was to be made, has all that waits behind the change go
 * to that one. A deletion does so only while nobody else is in that group, or it would take people that the user of this
 * device has never seen there.
 */
export async function followResolvedGroup(
  transaction: Pick<SqlRunner, 'query'>,
  { id, op, payload, workspaceId }: OutboxOp,
  { resolvedGroupId, groups }: GroupRecovery,
) {
  const made = parseGroupCommand({ op, payload })
  if (!resolvedGroupId || !made || !('id' in made.payload)) return
  const localId = made.payload.id.toLowerCase()
  if (localId === resolvedGroupId) return
  const { rows: waiting } = await transaction.query<Pick<OutboxOp, 'id' | 'op' | 'payload'>>(
    `SELECT id, op, payload FROM _outbox
     WHERE workspace_id = $1 AND id > $2 AND op = ANY ($3) AND ${ORDERED_SQL} ORDER BY id`,
    [workspaceId, id, GROUP_OPERATIONS],
  )
  const added = groupCommandTargets(made).memberIds
  const hasOthers = groups.some(
    group => group.id === resolvedGroupId && group.members?.some(member => !added.includes(member.id)),
  )
  const commands = waiting.map(intent => ({ intent, command: parseGroupCommand(intent) }))
  const isDeleted = commands.some(
    ({ command }) => command?.op === 'group.delete' && command.payload.id.toLowerCase() === localId,
  )
  if (isDeleted && hasOthers) return
  for (const { intent, command } of commands) {
    if (!command) continue
    const migrated = migrateGroupIntent(command, localId, resolvedGroupId)
    // It keeps its key: should a crash take this back after it was sent, the server knows it again.
    await transaction.query(
      `WITH moved AS (UPDATE _outbox SET payload = $2 WHERE id = $1 AND payload <> $2 RETURNING id)
       UPDATE _outbox_submissions SET transport_payload = $2 FROM moved WHERE operation_id = moved.id`,
      [intent.id, JSON.stringify(migrated.payload)],
    )
  }
  // Who touches the one touches the other.
  await transaction.query(
    `INSERT INTO _sync_protected_rows SELECT table_name, $3, operation_id FROM _sync_protected_rows
     WHERE table_name = $1 AND row_id = $2 ON CONFLICT DO NOTHING`,
    [tableKey(workspaceId, 'contact_lists'), localId, resolvedGroupId],
  )
}

function migrateGroupIntent(command: GroupCommand, from: string, to: string): GroupCommand {
  const move = (id: string) => (id.toLowerCase() === from ? to : id)
  const { op, payload } = command
  switch (op) {
    case 'group.update':
      return { op, payload: { ...payload, id: move(payload.id) } }
    case 'group.delete':
      return { op, payload: { id: move(payload.id) } }
    case 'group.addMember':
      return { op, payload: { ...payload, listId: move(payload.listId) } }
    case 'group.removeMember': {
      const { selector } = payload
      return selector
        ? { op, payload: { ...payload, selector: { ...selector, listId: move(selector.listId) } } }
        : command
    }
    case 'group.reorder':
      return { op, payload: { ids: distinct(payload.ids.map(move)) } }
    default:
      return command
  }
}
