import type { LocalToolExecuteResult } from '@zenqo/contracts/local-tools/host-answers.ts'
import type { BoundInvocation, LocalToolHostFailureCode } from '@zenqo/contracts/local-tools/records.ts'
import { type FinishedMarker, invocationOf, proofOf } from '../markers/marker.ts'

export const INVALID_HANDLE: LocalToolExecuteResult = {
  ok: false,
  code: 'invalid_handle',
  continuation: null,
  failure: null,
}

export const failure = (invocation: BoundInvocation, code: LocalToolHostFailureCode): LocalToolExecuteResult => ({
  ok: false,
  code,
  continuation: null,
  failure: { ...invocationOf(invocation), code },
})

/** The chat goes on at the invocation's version. */
export function settled(invocation: BoundInvocation, finished?: FinishedMarker): LocalToolExecuteResult {
  const { invocationId: _, ...continuation } = invocationOf(invocation)
  return { ok: true, continuation, providerBindingProof: finished?.providerBinding ? proofOf(finished) : null }
}

type Ids = Pick<BoundInvocation, 'missionId' | 'invocationId'>
export const namesSameInvocation = (a: Ids, b: Ids) => a.missionId === b.missionId && a.invocationId === b.invocationId
