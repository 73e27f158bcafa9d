import { isSameJson } from '@zenqo/contracts/json.ts'
import type {
  LocalToolBindingVerification,
  LocalToolExecuteResult,
  LocalToolRecoverPendingResult,
} from '@zenqo/contracts/local-tools/host-answers.ts'
import {
  localToolHostFailureSchema,
  localToolProviderBindingProofSchema,
  type LocalToolRequestHandle,
  localToolRequestHandleSchema,
} from '@zenqo/contracts/local-tools/records.ts'
import { handleOf, isMarkerId, proofOf } from '../markers/marker.ts'
import { isOwnedBy } from '../pinned-credentials.ts'
import type { Collaborators } from './collaborators.ts'
import { runInvocation } from './invocation.ts'
import { failure, INVALID_HANDLE, namesSameInvocation } from './results.ts'
import { terminalizeFailure } from './settle.ts'

type Unverified = Extract<LocalToolBindingVerification, { ok: false }>
const unverified = (code: Unverified['code']): Unverified => ({ ok: false, current: false, code })
const unrecovered = (code: string, unresolvedCount = 0) => ({
  ok: false as const,
  code,
  continuations: [],
  unresolvedCount,
})

/** Runs the agent's reads on this device, each at most once. Its input comes from the page, and is checked here. */
export class LocalToolHostExecutor {
  protected readonly collaborators: Collaborators
  readonly #inFlight = new Map<string, { handle: LocalToolRequestHandle; result: Promise<LocalToolExecuteResult> }>()

  constructor(collaborators: Collaborators) {
    this.collaborators = collaborators
  }

  async executeHandle(input: unknown): Promise<LocalToolExecuteResult> {
    const { data: handle } = localToolRequestHandleSchema.safeParse(input)
    if (!handle) return INVALID_HANDLE
    const key = `${handle.missionId}:${handle.invocationId}`
    const running = this.#inFlight.get(key)
    if (running) return isSameJson(running.handle, handle) ? running.result : failure(handle, 'binding_mismatch')
    const result = this.collaborators
      .runWithProviderLease(() => runInvocation(this.collaborators, handle))
      .finally(() => this.#inFlight.delete(key))
    this.#inFlight.set(key, { handle, result })
    return result
  }

  /** Resumes a failed invocation from its marker; without one, cancels it. */
  async recoverFailure(input: unknown): Promise<LocalToolExecuteResult> {
    const { markers, credentials } = this.collaborators
    const { data: failed } = localToolHostFailureSchema.safeParse(input)
    if (!failed) return INVALID_HANDLE
    const stored = await markers.read(failed.invocationId)
    if (!stored.ok) return failure(failed, stored.error)
    if (stored.data) {
      return namesSameInvocation(stored.data, failed)
        ? this.executeHandle(handleOf(stored.data))
        : failure(failed, 'binding_mismatch')
    }
    const credential = credentials.pinOwner()
    if (!credential.ok) return failure(failed, credential.error)
    return terminalizeFailure({ ...this.collaborators, credential: credential.data }, failed, failed.code)
  }

  /** After a restart: settles the mission's latest invocation. */
  async recoverPending(missionId: unknown): Promise<LocalToolRecoverPendingResult> {
    const { markers, credentials } = this.collaborators
    if (!isMarkerId(missionId)) return unrecovered('binding_mismatch')
    const listed = await markers.list()
    if (!listed.ok) return unrecovered(listed.error)
    const nothing = { ok: true as const, continuations: [], unresolvedCount: 0 }
    if (listed.data.length === 0) return nothing
    const credential = credentials.pinOwner()
    if (!credential.ok) return unrecovered(credential.error, listed.data.length)

    const [latest, next] = listed.data.filter(
      marker => marker.missionId === missionId && isOwnedBy(marker, credential.data),
    )
    if (!latest) return nothing
    const isAmbiguous = next?.expectedMissionVersion === latest.expectedMissionVersion
    const result = isAmbiguous ? null : await this.executeHandle(handleOf(latest))
    return result?.ok ? { ...nothing, continuations: [result.continuation] } : { ...nothing, unresolvedCount: 1 }
  }

  /** Whether a finished read's cookie is still the live one. It makes no request. */
  async verifyProviderBinding(input: unknown): Promise<LocalToolBindingVerification> {
    const { markers, credentials, recheckSession } = this.collaborators
    const { data: proof } = localToolProviderBindingProofSchema.safeParse(input)
    if (!proof) return unverified('invalid_proof')
    const stored = await markers.read(proof.invocationId)
    if (!stored.ok) return unverified(stored.error)
    const marker = stored.data
    if (marker?.state !== 'finished' || !marker.providerBinding || !isSameJson(proofOf(marker), proof))
      return unverified('binding_mismatch')
    const credential = credentials.pinOwner()
    if (!credential.ok) return unverified(credential.error)
    if (!isOwnedBy(marker, credential.data)) return unverified('binding_mismatch')
    const session = await recheckSession(marker.providerBinding.sessionFingerprint)
    if (!session.ok) return unverified(session.error === 'no_session' ? 'not_authenticated' : 'binding_mismatch')
    return credentials.isCurrent(credential.data) ? { ok: true, current: true } : unverified('binding_mismatch')
  }
}
