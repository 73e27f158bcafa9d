import type { BoundInvocation, LocalToolHostFailureCode } from '@zenqo/contracts/local-tools/records.ts'
import type { LocalToolCredential } from '../credential.ts'
import {
  baseOf,
  type FinishedMarker,
  invocationOf,
  type LocalToolInvocationMarker,
  providerBindingOf,
} from '../markers/marker.ts'
import type { Collaborators } from './collaborators.ts'
import { failure, namesSameInvocation, settled } from './results.ts'

/** An invocation under the credential that was pinned for it. */
export interface Run extends Collaborators {
  credential: LocalToolCredential
}

export async function isSessionCurrent({ recheckSession }: Collaborators, marker: LocalToolInvocationMarker) {
  const binding = providerBindingOf(marker)
  return !binding || (await recheckSession(binding.sessionFingerprint)).ok
}

/** Stores that the server has settled the invocation at this version. */
export async function finishMarker({ markers }: Run, marker: LocalToolInvocationMarker, version: number) {
  const finished: FinishedMarker = {
    ...baseOf(marker),
    state: 'finished',
    expectedMissionVersion: version,
    requestBinding: marker.requestBinding,
    providerBinding: providerBindingOf(marker),
  }
  return (await markers.write(finished)).ok ? settled(finished, finished) : failure(finished, 'storage_error')
}

/**
 * Tells the server that the invocation ends without a read, so that the turn can go on. The result is a success: the
 * code reaches the server alone. A bare failure record has too little to leave a marker.
 */
export async function terminalizeFailure(
  run: Run,
  invocation: LocalToolInvocationMarker | BoundInvocation,
  code: LocalToolHostFailureCode,
) {
  const cancelled = await run.server.cancel(run.credential, { ...invocationOf(invocation), code })
  if (!cancelled.ok || !namesSameInvocation(cancelled.data, invocation)) return failure(invocation, code)
  const { state, missionVersion } = cancelled.data
  const marker = 'state' in invocation ? invocation : null
  // A result exists, and nothing shows under which LinkedIn session it was read.
  if (state === 'completed' && !(marker && providerBindingOf(marker))) return failure(invocation, 'binding_mismatch')
  return marker
    ? finishMarker(run, marker, missionVersion)
    : settled({ ...invocation, expectedMissionVersion: missionVersion })
}
