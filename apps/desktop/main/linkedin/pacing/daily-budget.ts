import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import { z } from 'zod'

// The rules of the daily budget. Its envelope, the reads allowed in a day, halves when LinkedIn throttles and grows
// back with each new day.

export const DEFAULT_BUDGET_CONFIG = {
  readsBaseline: 800,
  readsFloor: 100,
  writesPerDay: 80,
  anomalyFactor: 0.5,
  recoveryFactor: 1.25,
}
const { readsBaseline, readsFloor, writesPerDay, anomalyFactor, recoveryFactor } = DEFAULT_BUDGET_CONFIG

export type GrantKind = 'read' | 'write'

const amount = z.number().min(0)
export const DailyBudgetState = z.object({
  dayUtc: z.string().regex(/^\d{4}-\d{2}-\d{2}$/),
  readsUsed: amount,
  writesUsed: amount,
  envelope: amount.max(readsBaseline),
  /** The challenge latch: while it is there, nothing is granted. */
  challengeAt: amount.optional(),
})
export type DailyBudgetState = z.infer<typeof DailyBudgetState>

const dayUtc = (now: number) => new Date(now).toISOString().slice(0, 10)

export function freshBudgetState(now: number): DailyBudgetState {
  return { dayUtc: dayUtc(now), readsUsed: 0, writesUsed: 0, envelope: readsBaseline }
}

/** Stands in for a state that cannot be trusted: nobody knows what was spent today. */
export function exhaustedForToday(now: number): DailyBudgetState {
  return { ...freshBudgetState(now), readsUsed: readsBaseline, writesUsed: writesPerDay }
}

/** Recovers by one step, however many days have passed. */
function rollover(state: DailyBudgetState, now: number): DailyBudgetState {
  if (state.dayUtc === dayUtc(now)) return state
  const envelope = Math.min(readsBaseline, Math.max(readsFloor, Math.floor(state.envelope * recoveryFactor)))
  return { ...state, ...freshBudgetState(now), envelope }
}

/** A read is refused once only `reserveReads` of the envelope are left. */
export function spend(
  stored: DailyBudgetState,
  now: number,
  kind: GrantKind,
  reserveReads: number,
): Result<DailyBudgetState, 'challenge' | 'exhausted'> {
  const state = rollover(stored, now)
  const { readsUsed, writesUsed, envelope } = state
  if (state.challengeAt !== undefined) return err('challenge')
  if (kind === 'write')
    return writesUsed < writesPerDay ? ok({ ...state, writesUsed: writesUsed + 1 }) : err('exhausted')
  const available = envelope - Math.max(0, Math.floor(reserveReads))
  return readsUsed < available ? ok({ ...state, readsUsed: readsUsed + 1 }) : err('exhausted')
}

export function applyAnomaly(stored: DailyBudgetState, now: number): DailyBudgetState {
  const state = rollover(stored, now)
  return { ...state, envelope: Math.max(readsFloor, Math.floor(state.envelope * anomalyFactor)) }
}
