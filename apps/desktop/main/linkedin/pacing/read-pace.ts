import { createSerialQueue } from '../serial-queue.ts'

/** Spaces reads that several ticks make, one after another or side by side. */
export interface ReadPace {
  /** Waits for the turns before it. In its own, a reader waits until `nextStartAt` and moves that on. */
  takeTurn<Value>(turn: () => Promise<Value>): Promise<Value>
  /** By the monotonic clock. */
  nextStartAt: number
}

export const createReadPace = (): ReadPace => ({ takeTurn: createSerialQueue(), nextStartAt: 0 })
