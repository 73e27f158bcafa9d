import { lowerCaseUuid, timestampWithOffset } from '@zenqo/contracts/fields.ts'
import { isSameJson } from '@zenqo/contracts/json.ts'
import { MemberType } from '@zenqo/contracts/operations/groups.ts'
import { z } from 'zod'
import type { AccountScope } from '../../engine/admission/account-scope.ts'
import { distinct, type GroupCommand, groupCommandTargets } from './group-command.ts'

const groupRowSchema = z.strictObject({
  id: lowerCaseUuid,
  user_id: lowerCaseUuid,
  workspace_id: lowerCaseUuid,
  name: z.string(),
  color: z.string().nullable(),
  icon: z.string().nullable(),
  type: z.string(),
  smart_rules: z.record(z.string(), z.unknown()).nullable(),
  sort_order: z.int(),
  version: z.int().positive(),
  created_at: timestampWithOffset,
  updated_at: timestampWithOffset,
})

const memberRowSchema = z.strictObject({
  id: lowerCaseUuid,
  list_id: lowerCaseUuid,
  user_id: lowerCaseUuid,
  workspace_id: lowerCaseUuid,
  member_type: MemberType,
  contact_id: lowerCaseUuid.nullable(),
  company_id: lowerCaseUuid.nullable(),
  email: z.string().nullable(),
  domain: z.string().nullable(),
  capture_source: z.enum(['scan', 'card', 'add', 'debrief']).nullable(),
  added_at: timestampWithOffset,
  version: z.int().positive(),
})

/** What the server has, after it has decided on a command. */
export type GroupRecovery = z.infer<typeof recoverySchema>
const recoverySchema = z.strictObject({
  kind: z.literal('group_recovery_v1'),
  userId: lowerCaseUuid,
  workspaceId: lowerCaseUuid,
  /** As it was sent. */
  command: z.strictObject({ op: z.string(), payload: z.unknown() }),
  /** The group that stands for the one that was to be made. */
  resolvedGroupId: lowerCaseUuid.exactOptional(),
  conflictCode: z.literal('group_receipt_unconfirmed').exactOptional(),
  groups: z.array(
    z.strictObject({
      id: lowerCaseUuid,
      row: groupRowSchema.nullable(),
      /** Everybody who is in it, when the command is about that. */
      members: z.array(memberRowSchema).nullable(),
    }),
  ),
  /** The memberships that the command is about. */
  members: z.array(memberRowSchema).max(2),
})

/**
 * Returns null unless the answer is for this very command, and has only rows of the account, in exactly the groups that
 * the command is about.
 */
export function parseGroupRecovery(
  value: unknown,
  queued: { op: string; payload: unknown },
  command: GroupCommand,
  scope: AccountScope,
): GroupRecovery | null {
  const { data: recovery } = recoverySchema.safeParse(value)
  if (!recovery || !isSameJson(recovery.command, { op: queued.op, payload: queued.payload })) return null
  const { resolvedGroupId, conflictCode, groups, members } = recovery
  const isOwn = (row: { user_id: string; workspace_id: string }) =>
    row.user_id === scope.userId.toLowerCase() && row.workspace_id === scope.workspaceId.toLowerCase()
  const isOfScope = isOwn({ user_id: recovery.userId, workspace_id: recovery.workspaceId })
  const canResolve = command.op === 'group.create' || command.op === 'group.createFromCluster'
  if (!isOfScope || (resolvedGroupId && (conflictCode || !canResolve))) return null

  const targets = groupCommandTargets(command)
  const expected = distinct([
    ...targets.groupIds,
    ...(resolvedGroupId ? [resolvedGroupId] : []),
    ...members.map(member => member.list_id),
  ])
  const isComplete = isSameJson(groups.map(({ id }) => id).sort(), expected.sort())
  const all = [...groups.flatMap(group => group.members ?? []), ...members]
  const isEachOnce = distinct(all.map(({ id }) => id)).length === all.length
  const areGroupsSound = groups.every(
    ({ id, row, members: inside }) =>
      (row === null || (row.id === id && isOwn(row))) &&
      (inside !== null) === targets.isAboutMembers &&
      (row !== null || !inside?.length) &&
      (inside ?? []).every(member => member.list_id === id && isOwn(member)),
  )
  const areMembersSound = members.every(
    member =>
      isOwn(member) &&
      groupMemberMatchesCommand(member, command) &&
      groups.some(({ id, row }) => id === member.list_id && row !== null),
  )
  return isComplete && isEachOnce && areGroupsSound && areMembersSound ? recovery : null
}

/** Whether a membership is the one that is to be added or removed. The server can have it under another id. */
function groupMemberMatchesCommand(member: z.infer<typeof memberRowSchema>, command: GroupCommand) {
  if (command.op !== 'group.addMember' && command.op !== 'group.removeMember') return false
  const { memberIds, selector } = groupCommandTargets(command)
  const isSelected =
    selector !== null &&
    member.list_id === selector.listId.toLowerCase() &&
    member.contact_id === selector.contactId.toLowerCase()
  return memberIds.includes(member.id) || isSelected
}
