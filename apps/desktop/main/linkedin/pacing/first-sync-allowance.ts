import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { z } from 'zod'
import type { KeyValueStore } from '../../shell/storage/key-value-store.ts'

export const FIRST_SYNC_ALLOWANCE_KEY = 'first-sync:company-allowance'
const FIRST_SYNC_COMPANY_READS_PER_DAY = 3000
const WINDOW_MS = 86_400_000
const BLOCK_MS = 86_400_000

const amount = z.number().min(0)
const AllowanceState = z.object({ windowStart: amount, used: amount, previous: amount, blockedUntil: amount })
type AllowanceState = z.infer<typeof AllowanceState>

/** Company reads of a first sync, from a sliding window beside the daily budget. Neither operation rejects. */
interface FirstSyncAllowance {
  tryConsume(): Promise<boolean>
  /** Refuses every read for a day. */
  block(): Promise<void>
}

const freshWindow = (now: number): AllowanceState => ({ windowStart: now, used: 0, previous: 0, blockedUntil: 0 })

function rollWindow(state: AllowanceState, now: number): AllowanceState {
  const age = now - state.windowStart
  // The clock was ahead. What was read under it still counts.
  if (age < 0) return { ...state, windowStart: now }
  if (age >= 2 * WINDOW_MS) return freshWindow(now)
  return age < WINDOW_MS
    ? state
    : { ...state, windowStart: state.windowStart + WINDOW_MS, previous: state.used, used: 0 }
}

export function createFirstSyncAllowance(deps: {
  store: KeyValueStore
  now(): number
  ceiling?: number
}): FirstSyncAllowance {
  const { store, ceiling = FIRST_SYNC_COMPANY_READS_PER_DAY } = deps
  const save = (state: AllowanceState) => store.set(FIRST_SYNC_ALLOWANCE_KEY, JSON.stringify(state))

  async function block() {
    const state = parseJsonAs(AllowanceState, await store.get(FIRST_SYNC_ALLOWANCE_KEY)) ?? freshWindow(deps.now())
    await save({ ...state, blockedUntil: deps.now() + BLOCK_MS })
  }

  async function consume() {
    const text = await store.get(FIRST_SYNC_ALLOWANCE_KEY)
    const now = deps.now()
    const stored = text === null ? freshWindow(now) : parseJsonAs(AllowanceState, text)
    if (!stored) {
      await block()
      return false
    }
    // The clock was ahead when the block was stored. How long ago that was is unknown, so it lasts a day from now.
    if (stored.blockedUntil > now + BLOCK_MS) await block()
    if (stored.blockedUntil > now) return false

    const state = rollWindow(stored, now)
    const usedInLastDay = state.used + state.previous * (1 - (now - state.windowStart) / WINDOW_MS)
    if (usedInLastDay >= ceiling) return false
    // A block that is over must not begin again when the clock is set back.
    await save({ ...state, used: state.used + 1, blockedUntil: 0 })
    return true
  }

  // A store that fails grants nothing, which is also what a block is for.
  return { tryConsume: () => consume().catch(() => false), block: () => block().catch(() => {}) }
}
