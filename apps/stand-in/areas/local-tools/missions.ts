import type { TerminalReceipt } from '@zenqo/contracts/linkedin/atomic-read/receipts.ts'
import type { AtomicReadEnvelope } from '@zenqo/contracts/linkedin/atomic-read/requests.ts'
import type { LocalToolHostFailureCode } from '@zenqo/contracts/local-tools/records.ts'

/** A way in which the server misbehaves, so that the host's defences can be seen. */
export type Quirk = 'expired handle' | 'wrong envelope' | 'wrong binding' | 'lost answer'

/** The agent's current read on a device. Like its turn, it lives in memory. */
export interface Invocation {
  missionId: string
  invocationId: string
  turnId: string
  deviceId: string
  /** Of the mission. Every transition increments it. */
  version: number
  state: 'requested' | 'committed' | 'provider_started' | 'completed' | 'cancelled'
  envelope: AtomicReadEnvelope
  requestBinding: string
  quirk: Quirk | undefined
  receipt?: TerminalReceipt
  failure?: LocalToolHostFailureCode
  /** How often the device has asked to continue. */
  claims: number
  /** Lets the turn go on with the receipt. */
  resume(): void
}

/** By mission id. Reached with `context.shared(openMissions)`. */
export const openMissions = () => new Map<string, Invocation>()
