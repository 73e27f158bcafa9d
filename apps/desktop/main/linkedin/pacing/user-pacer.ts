import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { err, ok } from '@zenqo/contracts/result.ts'
import { z } from 'zod'
import type { KeyValueStore } from '../../shell/storage/key-value-store.ts'
import { createSerialQueue } from '../serial-queue.ts'
import type { AutomationEnvelope, Grant } from './automation-envelope.ts'
import { type PacingClock, randomDelay } from './clock.ts'
import type { GrantKind } from './daily-budget.ts'

const USER_CALL_GAP = { minDelayMs: 400, maxDelayMs: 1200 }
const UserPacerState = z.object({ lastCallMs: z.number().min(0) })

export interface PacerRun {
  /** Waits until the gap since the last call of any run has passed. Takes nothing from the daily budget. */
  tryConsume(kind: GrantKind): Promise<Grant>
  /** Stops this run and halves the day's envelope. */
  recordAnomaly(): Promise<void>
}

/** Spaces the calls that the user asked for. */
export function createUserActionPacer(deps: {
  store: KeyValueStore
  key: string
  automation: Pick<AutomationEnvelope, 'recordAnomaly'>
  clock: PacingClock
}): { beginRun(): PacerRun } {
  const { store, key, clock } = deps
  const enqueue = createSerialQueue()

  // A store that fails costs one gap at most, which is no reason to refuse the user.
  async function waitForGap() {
    const lastCallMs = parseJsonAs(UserPacerState, await store.get(key).catch(() => null))?.lastCallMs ?? 0
    const waitMs = randomDelay(clock, USER_CALL_GAP) - (clock.now() - lastCallMs)
    if (waitMs > 0) await clock.sleep(waitMs)
    await store.set(key, JSON.stringify({ lastCallMs: clock.now() })).catch(() => {})
  }

  return {
    beginRun() {
      let isStopped = false
      return {
        tryConsume: kind =>
          enqueue(async (): Promise<Grant> => {
            if (isStopped) return err({ reason: 'anomaly', kind })
            await waitForGap()
            return ok()
          }),
        recordAnomaly() {
          isStopped = true
          return enqueue(deps.automation.recordAnomaly)
        },
      }
    },
  }
}
