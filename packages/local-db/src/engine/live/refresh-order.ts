import { type Stop, systemTime, type Time, type Timer } from '@zenqo/contracts/time.ts'

/** Shorter times tell nothing apart: the first to ask also waits for the change to be saved. */
const QUICK_MS = 30
/** Of the database's time, what one query may take for as long as changes keep calling it back, as in the first fill. */
const MAX_SHARE = 0.1
/** What it may take at once before that counts, so that the user sees each of a few quick changes immediately. */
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
    /** `canLag`: whether the query may skip changes. */
    join(refresh: () => void, canLag = false) {
      const query = { tookMs: QUICK_MS, refresh }
      const spending = createSpending(time)
      let delay: Timer | null = null
      function add() {
        delay = null
        if (due.size === 0) queueMicrotask(startDue)
        due.add(query)
      }
      return {
        /** Calls `refresh` in its turn. */
        ask() {
          const delayMs = canLag ? spending.delayMs() : 0
          if (delayMs > 0) delay ??= time.after(delayMs, add)
          else if (!delay) add()
        },
        /** A read begins; returns how to say that it's over. What it waits for the reads before it doesn't count. */
        time(): Stop {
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

/** How much of the database's time a query has taken lately. A read counts from its beginning. */
function createSpending(time: Time) {
  let reads: number[] = []
  let spentMs = 0
  let spentAt = 0
  const remainingMs = () => Math.max(0, spentMs - (time.monotonic() - spentAt) * MAX_SHARE)
  return {
    begin() {
      spentMs = remainingMs() + (reads.length > 0 ? Math.min(...reads) : 0)
      spentAt = time.monotonic()
    },
    end(tookMs: number) {
      reads = [...reads, tookMs].slice(-COMPARED_READS)
    },
    /** How long the next read has to wait. */
    delayMs: () => Math.min((remainingMs() - BURST_MS) / MAX_SHARE, MAX_DELAY_MS),
  }
}
