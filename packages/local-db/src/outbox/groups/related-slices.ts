import { type AffectedRow, rowsOf, type Slice } from '../operations/operation.ts'
import type { OutboxOp } from '../queue/outbox-op.ts'
import type { Verdict } from '../sending/send-outcome.ts'
import { groupCommandTargets, parseGroupCommand } from './group-command.ts'
import { groupRecoveryReadTargets } from './read-scope.ts'

/** What a decision on a change of a group may concern besides the rows that the user touched. */
export function groupRelated(op: OutboxOp, { recovery }: Verdict): { rows: AffectedRow[]; slices: Slice[] } {
  const command = parseGroupCommand(op)
  if (!command) return { rows: [], slices: [] }
  const { groupIds, memberIds, fullMembershipGroupIds } = groupRecoveryReadTargets(command, recovery)
  // They come with their groups.
  const single = groupCommandTargets(command).isAboutMembers ? [] : memberIds
  return {
    rows: [...rowsOf('contact_lists', groupIds), ...rowsOf('contact_list_members', single)],
    slices: fullMembershipGroupIds.map(id => ({
      table: 'contact_list_members',
      acquisition: { kind: 'related', column: 'list_id', id },
    })),
  }
}
