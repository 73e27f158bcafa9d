import { type Stop, systemTime, type Time } from '@zenqo/contracts/time.ts'

/** Shorter times tell nothing apart: the first to ask also waits for the change to be saved. */
const QUICK_MS = 30

export type RefreshOrder = ReturnType<typeof createRefreshOrder>

/**
 * The database answers one query at a time. Of the live queries that one change calls back, those that were quickest
 * last time ask first, so that a list's rows don't wait for the count of a large table.
 */
export function createRefreshOrder(time: Time = systemTime) {
  const due = new Set<{ tookMs: number; refresh(): void }>()
  let lastEndedAt = 0

  function startDue() {
    const queries = [...due].sort((a, b) => a.tookMs - b.tookMs)
    due.clear()
    for (const { refresh } of queries) refresh()
  }

  return {
    join(refresh: () => void) {
      const query = { tookMs: QUICK_MS, refresh }
      return {
        /** Calls `refresh` in its turn. */
        ask() {
          if (due.size === 0) queueMicrotask(startDue)
          due.add(query)
        },
        /** A read begins; returns how to say that it's over. What it waits for the reads before it doesn't count. */
        time(): Stop {
          const askedAt = time.monotonic()
          return () => {
            const startedAt = Math.max(askedAt, lastEndedAt)
            lastEndedAt = time.monotonic()
            query.tookMs = Math.max(QUICK_MS, lastEndedAt - startedAt)
          }
        },
      }
    },
  }
}
