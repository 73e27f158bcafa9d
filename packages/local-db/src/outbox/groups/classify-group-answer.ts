/*
 * Turns the server's answer to a group command into the outcome of sending it. Refusals are
 * decided here, and everything else goes to `classifyAnswer` first; a success is then checked
 * again if the command makes rows. Both ways need a recovery that `parseGroupRecovery` accepts.
 */
import { z } from 'zod'
import type { AccountScope } from '../../engine/admission/account-scope.ts'
import type { OutboxOp } from '../queue/outbox-op.ts'
import { type Answer, classifyAnswer } from '../sending/classify-answer.ts'
import type { SendOutcome } from '../sending/send-outcome.ts'
import { type GroupCommand, groupSuccessNeedsRecovery } from './group-command.ts'
import { parseGroupRecovery } from './group-recovery.ts'

/**
 * A message of the wrong type is dropped and doesn't spoil the refusal, but an unknown code does,
 * and the outcome is then transient.
 */
const Refusal = z.object({
  code: z.enum(['CONFLICT', 'VALIDATION', 'NOT_FOUND', 'AUTH_FORBIDDEN']),
  message: z.string().optional().catch(undefined),
  data: z.unknown(),
})
const Success = z.object({ id: z.guid().toLowerCase(), recovery: z.unknown() })

const unclear = (message: string): SendOutcome => ({ kind: 'transient', message })

/**
 * Like `classifyAnswer`, but a refusal must also say what the server has instead, and a success what it has made.
 * Without that, the change is sent again.
 */
export function classifyGroupAnswer(
  answer: Answer,
  op: OutboxOp,
  command: GroupCommand,
  scope: AccountScope,
): SendOutcome {
  const { status, body } = answer
  // A 409 is a refusal, while a 429 is left to `classifyAnswer`.
  const isRefusal = status >= 400 && status < 500 && ![408, 425, 426, 429].includes(status)
  if (isRefusal) {
    // Treated as a 401 whatever the status was. `Object` keeps a null body from throwing.
    if (Object(body).code === 'AUTH_REQUIRED') return classifyAnswer({ status: 401, body })
    const { data: refusal } = Refusal.safeParse(body)
    const recovery = refusal && parseGroupRecovery(refusal.data, op, command, scope)
    if (!refusal || !recovery) return unclear('Group rejection omitted matching canonical recovery')
    // The changes that wait behind this one would go to the resolved group, which the user never chose.
    if (recovery.resolvedGroupId) return unclear('Group alias does not match an acknowledged creation')
    return { kind: 'rejected', code: refusal.code, message: refusal.message ?? 'Group mutation rejected', recovery }
  }
  const outcome = classifyAnswer(answer)
  if (outcome.kind !== 'success' || !groupSuccessNeedsRecovery(command)) return outcome
  const { data: success } = Success.safeParse(outcome.data)
  const recovery = success && parseGroupRecovery(success.recovery, op, command, scope)
  const isNewGroup = command.op !== 'group.addMember'
  const groupId = recovery?.resolvedGroupId ?? idOf(command)
  // If the command was to make group A and the recovery resolves it to B, the success must name B.
  // The id of an added member isn't compared, since the server can have it under another one.
  if (!recovery || recovery.conflictCode || (isNewGroup && success.id !== groupId)) {
    return unclear('Group success omitted matching canonical recovery')
  }
  return { kind: 'success', data: { id: success.id }, recovery }
}

const idOf = ({ payload }: GroupCommand) => ('id' in payload ? payload.id.toLowerCase() : null)
