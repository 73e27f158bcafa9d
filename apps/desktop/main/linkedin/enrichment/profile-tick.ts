import type { EnrichmentNext } from '@zenqo/contracts/linkedin/profile-enrichment.ts'
import type { PacingClock } from '../pacing/clock.ts'
import type { PassBudget } from '../pacing/lanes.ts'
import type { EnrichmentState } from './run-state.ts'
import { type BatchTickOutcome, ENRICHMENT_TICK_DEADLINE_MS, type TickPolicy } from './tick-loop.ts'

// What the two forms of a profile tick share: the identity read tick and the contact-by-contact tick.

export const PROFILE_POLICY: TickPolicy = {
  deadlineMs: ENRICHMENT_TICK_DEADLINE_MS,
  minDelayMs: 3000,
  maxDelayMs: 7000,
  maxPerRun: 100,
  maxConsecutiveErrors: 10,
}

export interface ProfileTickDeps extends PassBudget {
  clock: PacingClock
  policy: TickPolicy
  initial: EnrichmentState
  /** Replaces the whole stored record. */
  setState(state: EnrichmentState): Promise<void>
  isRunning(): Promise<boolean>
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
