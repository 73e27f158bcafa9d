import type { Time, Timer } from '../time.ts'

export interface FakeTime extends Time {
  /** Moves time forward and runs what falls due on the way, each at its own moment. */
  advance(byMs: number): Promise<void>
  /** Moves the wall clock alone, as a correction by the system does. */
  jump(byMs: number): void
  /** How many timers wait. */
  readonly waiting: number
}

interface Entry {
  dueAt: number
  periodMs: number | null
  work: () => void
}

const nextTimeout = () => new Promise<unknown>(resolve => setTimeout(resolve, 0))

/**
 * Time for tests: it stands still until the test moves it. `nextTurn` lets settled promises run their callbacks; Node's
 * `setImmediate` does that much faster than a timeout.
 */
export function createFakeTime(startMs = Date.UTC(2026, 0, 5, 9), nextTurn = nextTimeout): FakeTime {
  /** Those run theirs in turn. */
  async function settle() {
    for (let turn = 0; turn < 3; turn++) await nextTurn()
  }
  let elapsedMs = 0
  let offsetMs = startMs
  const entries = new Set<Entry>()

  const add = (delayMs: number, periodMs: number | null, work: () => void): Timer => {
    const entry = { dueAt: elapsedMs + Math.max(0, delayMs), periodMs, work }
    entries.add(entry)
    return { cancel: () => entries.delete(entry) }
  }
  const nextDueBy = (limitMs: number) => {
    let next: Entry | null = null
    for (const entry of entries) if (entry.dueAt <= limitMs && (!next || entry.dueAt < next.dueAt)) next = entry
    return next
  }

  return {
    now: () => offsetMs + elapsedMs,
    monotonic: () => elapsedMs,
    after: (delayMs, work) => add(delayMs, null, work),
    every: (periodMs, work) => add(periodMs, periodMs, work),
    async advance(byMs) {
      const until = elapsedMs + byMs
      await settle()
      for (let entry = nextDueBy(until); entry; entry = nextDueBy(until)) {
        elapsedMs = entry.dueAt
        if (entry.periodMs === null) entries.delete(entry)
        else entry.dueAt += Math.max(1, entry.periodMs)
        entry.work()
        await settle()
      }
      elapsedMs = until
    },
    jump(byMs) {
      offsetMs += byMs
    },
    get waiting() {
      return entries.size
    },
  }
}
