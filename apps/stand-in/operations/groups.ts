/*
 * Decides a change to a contact group inside the caller's transaction and answers with a status
 * and a body. The command is parsed, matched against a group that already has the wanted name, and
 * checked for a group that is gone before decide sees it. Unless an accepted command needs no
 * recovery, the rows concerned are then read in the same transaction and travel back in the body.
 * That read has to come last, as it is meant to show what the decision left behind.
 */
import type { Transaction } from '@electric-sql/pglite'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import {
  type GroupCommand,
  groupCommandTargets,
  groupSuccessNeedsRecovery,
  parseGroupCommand,
} from '@zenqo/local-db/outbox/groups/group-command.ts'
import type { Operation } from '@zenqo/local-db/outbox/operations/operation.ts'
import { tableContracts } from '@zenqo/local-db/schema/table-contracts.ts'
import { decide, refusal } from './decide.ts'
import type { Decision } from './journal.ts'

/**
 * As for any change, and the answer says what there is now. A client that wants to make a group with the name of another one
 * gets that one.
 */
export async function decideOnGroup(
  transaction: Transaction,
  operation: Operation,
  payload: unknown,
  account: AccountScope,
): Promise<Decision> {
  // Without a parsed command there is nothing to tell which groups are concerned, so this refusal
  // alone carries no recovery.
  const command = parseGroupCommand({ op: operation.name, payload })
  if (!command) return refusal('VALIDATION', 'Not a change of a group')
  const namesake = await findNamesake(transaction, command, account)
  // With a namesake the create goes on under the id of the existing group. If the client sends id
  // A with the name Friends and group B has that name, decide gets the payload with id B.
  const { status, body } = (await isGroupMissing(transaction, command, account))
    ? refusal('NOT_FOUND', 'The group is gone')
    : await decide(transaction, operation, namesake ? { ...command.payload, id: namesake } : payload, account)
  const isAccepted = status === 200
  if (isAccepted && !groupSuccessNeedsRecovery(command)) return { status, body }
  // The command keeps the payload as the client sent it, id A in the example above, and
  // resolvedGroupId names B. A client can thus match the answer to what it asked for.
  const recovery = {
    kind: 'group_recovery_v1',
    userId: account.userId,
    workspaceId: account.workspaceId,
    command: { op: command.op, payload },
    ...(isAccepted && namesake && { resolvedGroupId: namesake }),
    ...(await readConcerned(transaction, command, account, isAccepted ? namesake : null)),
  }
  // An accepted answer keeps its data and gets the recovery beside it, while in a refusal the
  // recovery is the data. Object turns missing data into an empty object, so the spread also works
  // then.
  return { status, body: { ...body, data: isAccepted ? { ...Object(body.data), recovery } : recovery } }
}

async function findNamesake(transaction: Transaction, { op, payload }: GroupCommand, { userId }: AccountScope) {
  if (op !== 'group.create' && op !== 'group.createFromCluster') return null
  if ('generateName' in payload && payload.generateName) return null
  // The group with the command's own id is left out, so a create that comes again does not find
  // itself as its namesake.
  const { rows } = await transaction.query<{ id: string }>(
    'SELECT id FROM contact_lists WHERE user_id = $1 AND name = $2 AND id <> $3',
    [userId, payload.name, payload.id],
  )
  return rows[0]?.id ?? null
}

async function isGroupMissing(transaction: Transaction, command: GroupCommand, { userId }: AccountScope) {
  if (command.op !== 'group.addMember' && command.op !== 'group.update') return false
  // Postgres allows an empty column list: the rows have no fields, but their number still tells
  // whether the group exists.
  const { rows } = await transaction.query('SELECT FROM contact_lists WHERE id = $1 AND user_id = $2', [
    groupCommandTargets(command).groupIds[0],
    userId,
  ])
  return rows.length === 0
}

/** The groups and memberships that a command is about, as they are now. */
async function readConcerned(
  transaction: Transaction,
  command: GroupCommand,
  { userId, workspaceId }: AccountScope,
  resolvedGroupId: string | null,
) {
  // The table and the condition become part of the SQL text, so they must be constants of this
  // file. Outside values go through the parameters, which start at $3 because the account takes
  // the first two.
  async function read(table: string, condition: string, values: unknown[]) {
    const { rows } = await transaction.query<{ row: { list_id: string } }>(
      `SELECT to_jsonb(found) AS row FROM (
         SELECT ${tableContracts[table]!.columns.join(', ')} FROM ${table}
         WHERE user_id = $1 AND workspace_id = $2 AND ${condition} ORDER BY id
       ) AS found`,
      [userId, workspaceId, ...values],
    )
    return rows.map(({ row }) => row)
  }
  const { groupIds, memberIds, selector, isAboutMembers } = groupCommandTargets(command)
  // Without a selector the pair is compared with nulls, which matches no row, so that only the
  // member ids count.
  const members = isAboutMembers
    ? []
    : await read('contact_list_members', '(id = ANY ($3::uuid[]) OR (list_id, contact_id) = ($4, $5))', [
        memberIds,
        selector?.listId ?? null,
        selector?.contactId ?? null,
      ])
  const groups = []
  // The set reads a group once even if it is named more than once: groups [A], members in A and B
  // and a resolved B give A and B.
  for (const id of new Set([
    ...groupIds,
    ...members.map(row => row.list_id),
    ...(resolvedGroupId ? [resolvedGroupId] : []),
  ])) {
    // A group that is not there stays in the answer with a null row, which tells the client that
    // it is gone.
    const [row = null] = await read('contact_lists', 'id = $3', [id])
    groups.push({ id, row, members: isAboutMembers ? await read('contact_list_members', 'list_id = $3', [id]) : null })
  }
  return { groups, members }
}
