import { type Stop, systemTime, type Time, type Timer } from '@zenqo/contracts/time.ts'

/**
 * All quicker reads count as equal. Their times say little: the first read after a change also waits until that change
 * is saved.
 */
const QUICK_MS = 30
/** The share of the database's time that a query may take while many changes come, as when the mirror is filled. */
const MAX_SHARE = 0.1
/** What a query may take before its share counts, so that the user sees each of a few quick changes immediately. */
const BURST_MS = 1000
const MAX_DELAY_MS = 1000
/** A read also waits for others, so the shortest of the last few tells best what the query itself takes. */
const COMPARED_READS = 3

export type RefreshOrder = ReturnType<typeof createRefreshOrder>

/**
 * The database answers one query at a time. Of the live queries that one change calls back, those that were quickest
 * last time ask first, so that a list's rows don't wait for the count of a large table. A slow one that can lag skips
 * some of the changes while they come all the time.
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
    /** Adds a live query. `canLag`: whether it may skip changes. */
    add(refresh: () => void, canLag = false) {
      const query = { tookMs: QUICK_MS, refresh }
      const spending = createSpending(time)
      let delay: Timer | null = null
      function makeDue() {
        delay = null
        if (due.size === 0) queueMicrotask(startDue)
        due.add(query)
      }
      return {
        /** Calls `refresh` when it is this query's turn. */
        requestRefresh() {
          const delayMs = canLag ? spending.delayMs() : 0
          if (delayMs > 0) delay ??= time.after(delayMs, makeDue)
          else if (!delay) makeDue()
        },
        /** Measures a read, without what it waits for earlier ones. Call the returned function at the read's end. */
        startRead(): Stop {
          const askedAt = time.monotonic()
          spending.begin()
          return () => {
            const startedAt = Math.max(askedAt, lastEndedAt)
            lastEndedAt = time.monotonic()
            query.tookMs = Math.max(QUICK_MS, lastEndedAt - startedAt)
            spending.end(lastEndedAt - startedAt)
          }
        },
      }
    },
  }
}

/**
 * How much of the database's time a query has taken lately. A read counts from its beginning, with the time that the
 * quickest of the last few took.
 */
function createSpending(time: Time) {
  let reads: number[] = []
  let spentMs = 0
  let spentAt = 0
  /** What the query took, less the share that it was allowed since. */
  const recentMs = () => Math.max(0, spentMs - (time.monotonic() - spentAt) * MAX_SHARE)
  return {
    begin() {
      spentMs = recentMs() + (reads.length > 0 ? Math.min(...reads) : 0)
      spentAt = time.monotonic()
    },
    end(tookMs: number) {
      reads = [...reads, tookMs].slice(-COMPARED_READS)
    },
    /** How long the next read has to wait. */
    delayMs: () => Math.min((recentMs() - BURST_MS) / MAX_SHARE, MAX_DELAY_MS),
  }
}
