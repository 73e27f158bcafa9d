import { useSyncExternalStore } from 'react'

const PERIOD_MS = 30_000

// One clock for all ages in the page: they grow old together, and only while someone can see them.
const listeners = new Set<() => void>()
let nowMs = Date.now()
let interval: ReturnType<typeof setInterval> | undefined

function tick() {
  if (document.visibilityState === 'hidden') return
  nowMs = Date.now()
  for (const listener of listeners) listener()
}

function subscribe(listener: () => void) {
  if (listeners.size === 0) {
    // Another time has every age drawn again, just as its view is shown.
    if (Math.abs(Date.now() - nowMs) >= PERIOD_MS) nowMs = Date.now()
    interval = setInterval(tick, PERIOD_MS)
    document.addEventListener('visibilitychange', tick)
  }
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
    if (listeners.size > 0) return
    clearInterval(interval)
    document.removeEventListener('visibilitychange', tick)
  }
}

/** The time in milliseconds since the Unix epoch, renewed every half minute. */
export const useLiveNowMs = () => useSyncExternalStore(subscribe, () => nowMs)
