import { isSameInvocation } from '@zenqo/contracts/local-tools/page-checks.ts'
import type {
  ContinueLocalToolChat,
  LocalToolProviderBindingProof,
  LocalToolRequestHandle,
} from '@zenqo/contracts/local-tools/records.ts'
import type { LocalToolHost } from '../local-tools/bridge.ts'
import { stoppedError, waitForContinuationReconcile } from '../local-tools/call-host.ts'
import {
  cancelLocalToolAfterHostFailure,
  executeLocalToolThroughHost,
  verifyLocalToolProviderBindingThroughHost,
  type SettledRead,
} from '../local-tools/host-calls.ts'
import { TurnFailure } from './turn-failure.ts'

export const LOCAL_TOOL_HOST_MAX_DELIVERIES = 3
export const LOCAL_TOOL_HOST_RETRY_DELAYS_MS = [250, 750]

export interface MissionOptions {
  host: LocalToolHost
  signal: AbortSignal
  /** The proof of a read made before the turn was resumed. */
  initialProviderBindingProof?: LocalToolProviderBindingProof | null
  /** The turn's first proof, once it is verified. */
  onProviderBindingProof(proof: LocalToolProviderBindingProof): void
}

export type Mission = ReturnType<typeof createMission>

/** The local reads of one turn. All belong to one mission, and are bound to the LinkedIn account of the first. */
export function createMission(options: MissionOptions) {
  const { host, signal } = options
  const deliveries = new Map<string, number>()
  let proofInForce = options.initialProviderBindingProof ?? null
  let missionId = proofInForce?.missionId

  async function verify(proof: LocalToolProviderBindingProof | null) {
    const outcome = proof && (await verifyLocalToolProviderBindingThroughHost(proof, signal, host))
    if (outcome && !outcome.ok) throw new TurnFailure(outcome.reason, outcome.message)
  }

  function countDelivery({ invocationId }: LocalToolRequestHandle): number {
    const delivery = (deliveries.get(invocationId) ?? 0) + 1
    if (delivery > LOCAL_TOOL_HOST_MAX_DELIVERIES) {
      throw new TurnFailure(
        'device_unreachable',
        'The local LinkedIn host did not settle within the safe recovery bound.',
      )
    }
    deliveries.set(invocationId, delivery)
    return delivery
  }

  /** Delivering again is safe: the host makes each read once, and repeats its result. */
  async function deliver(handle: LocalToolRequestHandle): Promise<SettledRead> {
    for (;;) {
      const delivery = countDelivery(handle)
      const outcome = await executeLocalToolThroughHost(handle, signal, host)
      if (outcome.ok) return outcome
      if (outcome.reason === 'aborted') throw stoppedError()
      if (outcome.reason === 'retry_host') {
        const delayMs = LOCAL_TOOL_HOST_RETRY_DELAYS_MS[delivery - 1]
        if (delayMs) await waitForContinuationReconcile(signal, delayMs, host.time)
      } else if (delivery > 1) {
        // The host has had a second delivery, so the read is closed without a result.
        const closed = await cancelLocalToolAfterHostFailure(outcome.failure, signal, host)
        if (closed.ok) return closed
        throw closed.reason === 'aborted' ? stoppedError() : new TurnFailure(closed.stop, closed.message)
      }
    }
  }

  return {
    get isBound() {
      return proofInForce !== null
    },

    /** Throws if the device has switched LinkedIn accounts since the first read. */
    verifyBinding: () => verify(proofInForce),

    admit(handle: LocalToolRequestHandle) {
      missionId ??= handle.missionId
      if (handle.missionId !== missionId) {
        throw new TurnFailure('failed', 'The local LinkedIn host changed missions inside one chat turn.')
      }
    },

    /** Runs the read, or closes it as failed, and returns where the chat goes on. */
    async read(handle: LocalToolRequestHandle): Promise<ContinueLocalToolChat> {
      // The host calls accept only a pointer and a proof of the handle's own mission.
      const { pointer, providerBindingProof: proof } = await deliver(handle)
      await verify(proof)
      if (proof && !proofInForce) {
        proofInForce = proof
        options.onProviderBindingProof(proof)
      }
      const isAlreadyVerified = proof && proofInForce && isSameInvocation(proof, proofInForce)
      if (proofInForce && !isAlreadyVerified) await verify(proofInForce)
      return pointer
    },
  }
}
