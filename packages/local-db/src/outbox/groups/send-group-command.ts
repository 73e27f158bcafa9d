/*
 * A queued group change is parsed, sent and judged by its answer, which may carry a recovery.
 * Without a recovery, or with one that needs no reads beyond the command's own, the first outcome
 * stands. Otherwise the same op goes out again, and the second outcome counts only if it agrees
 * with the first.
 */
import type { OutboxOp } from '../queue/outbox-op.ts'
import { type RequestSource, sendRequest } from '../sending/request-sender.ts'
import type { SendOutcome } from '../sending/send-outcome.ts'
import { classifyGroupAnswer } from './classify-group-answer.ts'
import { parseGroupCommand } from './group-command.ts'
import type { GroupRecovery } from './group-recovery.ts'
import { groupRecoveryReadTargets, recoveryTargetsContain } from './read-scope.ts'

/**
 * Posts a change of a group. When the answer speaks of more than the change did, it has to be the same when the server is
 * asked once more.
 */
export async function sendGroupCommand(source: RequestSource, op: OutboxOp, signal: AbortSignal): Promise<SendOutcome> {
  const command = parseGroupCommand(op)
  // An unreadable payload is given up before any request is made.
  if (!command) return { kind: 'transient', park: true, message: 'This version can not read the change any more' }
  const scope = source.fence.admission
  const send = () => sendRequest(source, op, signal, answer => classifyGroupAnswer(answer, op, command, scope))

  const first = await send()
  const recovery = outcomeRecovery(first)
  if (!recovery) return first
  const needed = groupRecoveryReadTargets(command, recovery)
  if (recoveryTargetsContain(groupRecoveryReadTargets(command), needed)) return first
  const second = await send()
  const repeated = outcomeRecovery(second)
  // An answer without a recovery leaves nothing to compare, so it stands as it is.
  if (!repeated) return second
  // Containment is asked both ways, so neither answer may need a read that the other doesn't.
  const isSame =
    verdictOf(first, recovery) === verdictOf(second, repeated) &&
    recoveryTargetsContain(needed, groupRecoveryReadTargets(command, repeated)) &&
    recoveryTargetsContain(groupRecoveryReadTargets(command, repeated), needed)
  return isSame ? second : { kind: 'transient', message: 'Group recovery changed during its bounded replay' }
}

const outcomeRecovery = (outcome: SendOutcome) => ('recovery' in outcome ? outcome.recovery : undefined)

/**
 * A success that resolves to group g1 without a conflict code gives "success,false,g1,".
 */
const verdictOf = (outcome: SendOutcome, { resolvedGroupId, conflictCode }: GroupRecovery) =>
  [outcome.kind, outcome.kind === 'rejected' && outcome.code, resolvedGroupId, conflictCode].join()
