import { type CommandTargets, distinct, type GroupCommand, groupCommandTargets } from './group-command.ts'
import type { GroupRecovery } from './group-recovery.ts'

/** The rows that an answer about a command concerns. */
export interface GroupRecoveryReadScope extends Pick<CommandTargets, 'groupIds' | 'memberIds' | 'selector'> {
  /** Of these everybody who is in them. */
  fullMembershipGroupIds: string[]
}

/** Those of the command itself, or with a recovery all that the server spoke of. */
export function groupRecoveryReadTargets(command: GroupCommand, recovery?: GroupRecovery): GroupRecoveryReadScope {
  const { groupIds, memberIds, selector, isAboutMembers } = groupCommandTargets(command)
  if (!recovery) return { groupIds, memberIds, selector, fullMembershipGroupIds: isAboutMembers ? groupIds : [] }
  const { groups, members } = recovery
  const named = [...members, ...groups.flatMap(group => group.members ?? [])].map(({ id }) => id)
  return {
    groupIds: distinct(groups.map(({ id }) => id)),
    memberIds: distinct([...memberIds, ...named]),
    selector,
    fullMembershipGroupIds: distinct(groups.filter(group => group.members || !group.row).map(({ id }) => id)),
  }
}

export const recoveryTargetsContain = (captured: GroupRecoveryReadScope, required: GroupRecoveryReadScope) =>
  (['groupIds', 'memberIds', 'fullMembershipGroupIds'] as const).every(list => {
    const known = new Set(captured[list])
    return required[list].every(id => known.has(id))
  })
