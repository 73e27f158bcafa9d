import type { EnrichmentNext } from '@zenqo/contracts/linkedin/profile-enrichment.ts'
import type { EnrichmentState } from './run-state.ts'
import { type BatchTickOutcome, ENRICHMENT_TICK_DEADLINE_MS, type TickDeps, type TickPolicy } from './tick-loop.ts'

// What the two forms of a profile tick share: the identity read tick and the contact-by-contact tick.

export const PROFILE_POLICY: TickPolicy = {
  deadlineMs: ENRICHMENT_TICK_DEADLINE_MS,
  minDelayMs: 3000,
  maxDelayMs: 7000,
  maxPerRun: 100,
  maxConsecutiveErrors: 10,
}

export interface ProfileTickDeps extends TickDeps {
  initial: EnrichmentState
  /** Replaces the whole stored record. */
  setState(state: EnrichmentState): Promise<void>
  /** Takes the next contact that is to be read first. */
  shiftPriorityQueue(): Promise<string | undefined>
}

export interface ProfileTickResult {
  outcome: BatchTickOutcome
  /** Of the whole run. */
  processed: number
  errors: number
  pendingNext: EnrichmentNext | null
}
