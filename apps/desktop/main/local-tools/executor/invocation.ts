import { isSameJson } from '@zenqo/contracts/json.ts'
import { capabilityForLinkedInOperation } from '@zenqo/contracts/local-tools/capability.ts'
import type { LocalToolExecuteResult } from '@zenqo/contracts/local-tools/host-answers.ts'
import type { LocalToolRequestHandle } from '@zenqo/contracts/local-tools/records.ts'
import { linkedInAtomicReadBoundTerminalReceipt } from '../../linkedin/atomic/receipt.ts'
import {
  baseOf,
  type CommittedMarker,
  type FinishedMarker,
  handleOf,
  invocationOf,
  type LocalToolInvocationMarker,
  providerBindingOf,
  type TerminalPendingMarker,
} from '../markers/marker.ts'
import { isOwnedBy, ownerOf } from '../pinned-credentials.ts'
import type { Collaborators } from './collaborators.ts'
import { readOnce } from './read-once.ts'
import { failure, namesSameInvocation, settled } from './results.ts'
import { finishMarker, isSessionCurrent, type Run, terminalizeFailure } from './settle.ts'

type Outcome = Promise<LocalToolExecuteResult>

/** Takes an invocation through commit, start, read and complete, from wherever its marker says that it got. */
export async function runInvocation(collaborators: Collaborators, handle: LocalToolRequestHandle): Outcome {
  const stored = await collaborators.markers.read(handle.invocationId)
  if (!stored.ok) return failure(handle, stored.error)
  const marker = stored.data
  if (marker && !isSameJson(handleOf(marker), handle)) return failure(handle, 'binding_mismatch')
  if (!marker && hasExpired(collaborators, handle)) return failure(handle, 'expired')
  const credential = collaborators.credentials.pinOwner()
  if (!credential.ok) return failure(marker ?? handle, credential.error)
  const run = { ...collaborators, credential: credential.data }
  return marker ? resume(run, marker) : commit(run, handle)
}

const hasExpired = ({ now }: Collaborators, { expiresAt }: { expiresAt: string }) => Date.parse(expiresAt) <= now()

async function resume(run: Run, marker: LocalToolInvocationMarker): Outcome {
  if (!isOwnedBy(marker, run.credential)) return failure(marker, 'binding_mismatch')
  if (marker.state === 'terminal_pending') return uploadTerminal(run, marker)
  if (marker.state !== 'finished') return startAndRun(run, marker)
  return (await isSessionCurrent(run, marker)) ? settled(marker, marker) : failure(marker, 'binding_mismatch')
}

async function commit(run: Run, handle: LocalToolRequestHandle): Outcome {
  const { credential } = run
  const base = { ...handle, ...ownerOf(credential), requestMissionVersion: handle.expectedMissionVersion }
  // Stored when the invocation is cancelled before it has a marker of its own.
  const unbound: FinishedMarker = { ...base, state: 'finished', requestBinding: null, providerBinding: null }

  const capability = await run.authority.acquire(handle, credential)
  if (!capability.ok) return terminalizeFailure(run, unbound, capability.error.kind)
  if (!run.credentials.isCurrent(credential)) return failure(handle, 'binding_mismatch')
  const { ticket, binding } = capability.data
  if (!(await run.recheckSession(binding.sessionFingerprint)).ok)
    return terminalizeFailure(run, unbound, 'binding_mismatch')

  const committed = await run.server.commit(credential, { ...invocationOf(handle), ticket })
  if (!committed.ok) return terminalizeFailure(run, unbound, 'server_error')
  if (!namesSameInvocation(committed.data, handle)) return terminalizeFailure(run, unbound, 'protocol_error')
  const { missionVersion: expectedMissionVersion, requestBinding, envelope } = committed.data
  if (capabilityForLinkedInOperation(envelope.operation) !== handle.capability) {
    return terminalizeFailure(run, { ...unbound, expectedMissionVersion }, 'protocol_error')
  }
  const marker: CommittedMarker = {
    ...base,
    ...binding,
    state: 'start_requested',
    expectedMissionVersion,
    requestBinding,
    envelope,
  }
  return (await run.markers.write(marker)).ok
    ? startAndRun(run, marker)
    : terminalizeFailure(run, marker, 'storage_error')
}

async function startAndRun(run: Run, marker: CommittedMarker): Outcome {
  const { requestBinding, envelope } = marker
  const start = await run.server.start(run.credential, { ...invocationOf(marker), requestBinding })
  if (!start.ok) return terminalizeFailure(run, marker, 'server_error')
  const { providerReadAuthorized, missionVersion } = start.data
  const isSecondRead = providerReadAuthorized && marker.state === 'provider_started'
  if (isSecondRead || !namesSameInvocation(start.data, marker)) return terminalizeFailure(run, marker, 'protocol_error')
  if (!providerReadAuthorized) return finishIfSessionCurrent(run, marker, missionVersion)
  if (hasExpired(run, marker)) return terminalizeFailure(run, marker, 'expired')

  // Durable before the first request to LinkedIn, so that no crash can cause a second read.
  const started: CommittedMarker = { ...marker, state: 'provider_started', expectedMissionVersion: missionVersion }
  if (!(await run.markers.write(started)).ok) return terminalizeFailure(run, started, 'storage_error')
  const result = await linkedInAtomicReadBoundTerminalReceipt(envelope, requestBinding, await readOnce(run, started))
  const pending: TerminalPendingMarker = {
    ...baseOf(started),
    state: 'terminal_pending',
    requestBinding,
    result,
    providerBinding: providerBindingOf(started)!,
  }
  return (await run.markers.write(pending)).ok ? uploadTerminal(run, pending) : failure(started, 'storage_error')
}

/** After a read nothing is cancelled: the receipt stays in its marker until the server has it. */
async function uploadTerminal(run: Run, marker: TerminalPendingMarker): Outcome {
  const { requestBinding, result } = marker
  const completed = await run.server.complete(run.credential, { ...invocationOf(marker), requestBinding, result })
  if (!completed.ok) return failure(marker, 'server_error')
  if (!namesSameInvocation(completed.data, marker)) return failure(marker, 'protocol_error')
  return finishIfSessionCurrent(run, marker, completed.data.missionVersion)
}

async function finishIfSessionCurrent(run: Run, marker: LocalToolInvocationMarker, version: number): Outcome {
  return (await isSessionCurrent(run, marker))
    ? finishMarker(run, marker, version)
    : failure(marker, 'binding_mismatch')
}
