/*
 * Loads the map framework once, supplies it with tokens and publishes one failure state for both.
 * `loadMapKit` shares a single promise; the hosted framework then calls `authorize` whenever it
 * needs a token, and its events set or clear the failure. `retryMapKit` resumes whichever of the
 * two is stuck.
 */
import { createObservable } from '@zenqo/contracts/observable.ts'
import type { Time, Timer } from '@zenqo/contracts/time.ts'
import { loadScript, type MapKitScript } from './script.ts'
import type { TokenCache } from './token.ts'
import type { MapKit } from './types.ts'

/**
 * The waits after failed attempts 1, 2 and 3; a fourth failure finds no delay and ends the series.
 */
const TOKEN_RETRY_DELAYS_MS = [1000, 4000, 15_000]

export type MapFailure = 'unavailable' | 'unauthorized' | 'over-quota'
type TokenCallback = (token: string) => void

export interface LoaderOptions {
  /** Without it the built-in map serves, which needs no token. */
  script: MapKitScript | null
  loadBuiltIn(): Promise<MapKit>
  tokens: TokenCache
  time: Time
}

export function createMapKitLoader({ script, loadBuiltIn, tokens, time }: LoaderOptions) {
  const failure = createObservable<MapFailure | null>(null)
  let loading: Promise<MapKit> | null = null
  // The framework's callback that still waits for a token. It outlives a failed series, so that a
  // retry can answer it.
  let pendingDone: TokenCallback | null = null
  let retryTimer: Timer | null = null

  async function authorize(done: TokenCallback, attempt = 0) {
    pendingDone = done
    retryTimer?.cancel()
    const token = await tokens.mapKitToken().catch(() => null)
    // A newer request took over during the wait, so this one must neither answer nor schedule a
    // retry.
    if (pendingDone !== done) return
    if (token !== null) {
      pendingDone = null
      // A fetched token proves just that the server is reachable, so other failures stay.
      if (failure.getState() === 'unavailable') failure.setState(null)
      return done(token)
    }
    tokens.forgetMapKitToken()
    const delayMs = TOKEN_RETRY_DELAYS_MS[attempt]
    if (delayMs === undefined) failure.setState('unavailable')
    else retryTimer = time.after(delayMs, () => void authorize(done, attempt + 1))
  }

  async function loadHosted(from: MapKitScript) {
    // Only a prefetch: `authorize` retries and reports a failure.
    tokens.mapKitToken().catch(() => {})
    const kit = await loadScript(from, time)
    kit.addEventListener('error', ({ status }) => {
      if (status === 'Too Many Requests') return failure.setState('over-quota')
      // Otherwise the cache would hand out the rejected token again until shortly before it
      // expires.
      tokens.forgetMapKitToken()
      failure.setState('unauthorized')
    })
    kit.addEventListener('configuration-change', ({ status }) => {
      if (status === 'Initialized' || status === 'Refreshed') failure.setState(null)
    })
    kit.init({ authorizationCallback: done => void authorize(done), language: navigator.language })
    return kit
  }

  /** Loads once for the life of the page, and again after a failure. */
  function loadMapKit(): Promise<MapKit> {
    loading ??= (script ? loadHosted(script) : loadBuiltIn()).then(
      kit => {
        // The card of an earlier visit's failed load would cover a working map.
        if (failure.getState() === 'unavailable') failure.setState(null)
        return kit
      },
      (error: unknown) => {
        // Without this, each later call would get the same rejected promise.
        loading = null
        failure.setState('unavailable')
        throw error
      },
    )
    return loading
  }

  return {
    loadMapKit,
    getMapKitFailure: failure.getState,
    onMapKitFailure: failure.subscribe,
    retryMapKit() {
      if (failure.getState() === 'over-quota') return
      failure.setState(null)
      // A waiting callback means that the framework is already loaded and lacks just a token.
      if (pendingDone) void authorize(pendingDone)
      // A failed load is published as the failure state.
      else loadMapKit().catch(() => {})
    },
  }
}
