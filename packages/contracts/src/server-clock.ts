import { API_ORIGIN } from './deployment.ts'
import { systemTime, type Stop } from './time.ts'

/** An estimate of the product server's time, made from the `Date` headers of its responses. */
export interface ServerClock {
  /** Milliseconds since the Unix epoch. Before the first sample, the time of `wallNow`. */
  now(): number
  /** Takes a response's header. `requestedAt` is the monotonic time at which its request started. */
  observe(dateHeader: string | null | undefined, responseUrl: string, requestedAt: number): void
  /** False before the first sample and after a reset. */
  hasSample(): boolean
  /** Forgets the estimate. Responses to requests that began before now give no sample. */
  reset(): void
  subscribe(listener: () => void): Stop
  /** A number that changes with the estimate. */
  snapshot(): number
}

interface Sample {
  /** The server's time at `receivedAt`. */
  serverMs: number
  /** Monotonic. */
  receivedAt: number
  latencyMs: number
}

export function createServerClock({
  wallNow = systemTime.now,
  tick = systemTime.monotonic,
}: {
  wallNow?: () => number
  /** Monotonic time, in milliseconds. */
  tick?: () => number
} = {}): ServerClock {
  let sample: Sample | null = null
  let notBefore = -Infinity
  let version = 0
  const listeners = new Set<() => void>()

  const change = (next: Sample | null) => {
    sample = next
    version++
    for (const listener of listeners) listener()
  }

  return {
    now: () => (sample ? sample.serverMs + (tick() - sample.receivedAt) : wallNow()),
    observe(dateHeader, responseUrl, requestedAt) {
      if (requestedAt < notBefore || !dateHeader || !isFromServer(responseUrl)) return
      const receivedAt = tick()
      const latencyMs = receivedAt - requestedAt
      // The header is taken as written halfway between request and response.
      const serverMs = Date.parse(dateHeader) + latencyMs / 2
      if (!Number.isFinite(serverMs) || latencyMs < 0) return
      if (sample && latencyMs >= sample.latencyMs) return
      change({ serverMs, receivedAt, latencyMs })
    },
    hasSample: () => sample !== null,
    reset() {
      notBefore = tick()
      change(null)
    },
    subscribe(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    snapshot: () => version,
  }
}

/** No other server is believed. */
const isFromServer = (url: string) => URL.canParse(url) && new URL(url).origin === API_ORIGIN
