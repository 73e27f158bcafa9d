import { createSerialQueue } from '../serial-queue.ts'
import type { PacingClock } from './clock.ts'

/** Spaces reads that several ticks make, one after another or side by side. */
export interface ReadPace {
  /** Waits for the turns before it. In its own, a reader waits until `nextStartAt` and moves that on. */
  takeTurn<Value>(turn: () => Promise<Value>): Promise<Value>
  /** By the monotonic clock. */
  nextStartAt: number
}

export const createReadPace = (): ReadPace => ({ takeTurn: createSerialQueue(), nextStartAt: 0 })

/**
 * Leaves `gapMs` from the start of one read to that of the next, also when they belong to different runs. A read can
 * wait for LinkedIn behind another one, so it starts when its request is sent.
 */
export function withGap<Arguments extends unknown[], Value>(
  { clock, engine }: { clock: Pick<PacingClock, 'monotonic' | 'sleep'>; engine: { lastSentAt(): number } },
  gapMs: number,
  read: (...values: Arguments) => Promise<Value>,
) {
  const enqueue = createSerialQueue()
  let nextStartAt = 0
  return (...values: Arguments) =>
    enqueue(async () => {
      await clock.sleep(Math.max(0, nextStartAt - clock.monotonic()))
      return read(...values).finally(() => (nextStartAt = engine.lastSentAt() + gapMs))
    })
}
