import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import type { KeyValueStore } from '../../shell/storage/key-value-store.ts'
import { createSerialQueue } from '../serial-queue.ts'
import {
  applyAnomaly,
  DailyBudgetState,
  exhaustedForToday,
  freshBudgetState,
  type GrantKind,
  spend,
} from './daily-budget.ts'

interface BudgetRefusal {
  reason: 'challenge' | 'exhausted' | 'store_error' | 'corrupt' | 'anomaly'
  kind: GrantKind
}
export type Grant = Result<undefined, BudgetRefusal>

/** The daily budget over the store. It fails closed: what cannot be counted is not granted. */
export interface AutomationEnvelope {
  /** A grant is stored before it is given. */
  tryConsume(kind: GrantKind, options?: { reserveReads?: number }): Promise<Grant>
  challengeBlocked(): Promise<boolean>
  /** Refuses every grant from now on, over days and restarts, until `clearChallenge`. */
  recordChallenge(): Promise<void>
  clearChallenge(): Promise<void>
  /** Halves the day's envelope. Never rejects. */
  recordAnomaly(): Promise<void>
}

export function createAutomationEnvelope(store: KeyValueStore, key: string, now: () => number): AutomationEnvelope {
  const enqueue = createSerialQueue()
  /** Set at once, so that the grants which already wait in the queue are refused too. */
  let isChallenged = false

  /** The data is null when nothing is stored. */
  async function load(): Promise<Result<DailyBudgetState | null, 'store_error' | 'corrupt'>> {
    try {
      const text = await store.get(key)
      const state = parseJsonAs(DailyBudgetState, text)
      return text === null || state ? ok(state) : err('corrupt')
    } catch {
      return err('store_error')
    }
  }
  const save = (state: DailyBudgetState) => store.set(key, JSON.stringify(state))
  const trySave = (state: DailyBudgetState) =>
    save(state).then(
      () => true,
      () => false,
    )

  async function consume(kind: GrantKind, reserveReads: number): Promise<BudgetRefusal['reason'] | null> {
    if (isChallenged) return 'challenge'
    const loaded = await load()
    if (!loaded.ok) {
      if (loaded.error === 'corrupt') await trySave(exhaustedForToday(now()))
      return loaded.error
    }
    const spent = spend(loaded.data ?? freshBudgetState(now()), now(), kind, reserveReads)
    if (!spent.ok) return spent.error
    return (await trySave(spent.data)) ? null : 'store_error'
  }

  return {
    async tryConsume(kind, { reserveReads = 0 } = {}) {
      const reason = await enqueue(() => consume(kind, reserveReads))
      return reason ? err({ reason, kind }) : ok()
    },
    challengeBlocked: () =>
      enqueue(async () => {
        const loaded = await load()
        return isChallenged || !loaded.ok || loaded.data?.challengeAt !== undefined
      }),
    recordChallenge() {
      isChallenged = true
      return enqueue(async () => {
        // A clear that was ahead in the queue has reset the flag.
        isChallenged = true
        const loaded = await load()
        await save({ ...((loaded.ok && loaded.data) || exhaustedForToday(now())), challengeAt: now() })
      })
    },
    clearChallenge: () =>
      enqueue(async () => {
        const loaded = await load()
        if (!loaded.ok) return
        if (loaded.data?.challengeAt !== undefined) await save({ ...loaded.data, challengeAt: undefined })
        isChallenged = false
      }),
    recordAnomaly: () =>
      enqueue(async () => {
        const loaded = await load()
        const state = loaded.ok ? (loaded.data ?? freshBudgetState(now())) : exhaustedForToday(now())
        await trySave(applyAnomaly(state, now()))
      }),
  }
}
