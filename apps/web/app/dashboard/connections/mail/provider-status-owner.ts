import { isProviderStatusProjection, type ProviderIdentity } from '@zenqo/contracts/settings/provider-status.ts'
import type { Stop, Time, Timer } from '@zenqo/contracts/time.ts'
import { callServer, type ServerRequest } from '@zenqo/hooks/server/call-server.ts'
import { errorStatus } from '@zenqo/hooks/server/server-error.ts'

const STATUS_PATH = '/api/connections/provider-status'
const REFRESH_INTERVAL_MS = 30_000
/** No mail can be sent before the first response, so a failed first request is repeated sooner than the others. */
const FIRST_RETRY_MS = 3000
/** Until the first response. */
export const EMPTY_IDENTITIES: readonly ProviderIdentity[] = []

/** Returns null when the response is not a list of accounts. */
export async function fetchProviderIdentities(
  request: ServerRequest = {},
): Promise<readonly ProviderIdentity[] | null> {
  const body = await callServer(STATUS_PATH, request)
  return isProviderStatusProjection(body) ? body.identities : null
}

/** Polls the list of mail accounts while a screen watches it and the window is visible. */
export function createProviderStatusOwner(time: Time) {
  const listeners = new Set<() => void>()
  let identities = EMPTY_IDENTITIES
  let inFlight: { controller: AbortController; done: Promise<void> } | null = null
  let interval: Timer | null = null
  let retry: Timer | null = null
  let holders = 0

  /** Joins the request in flight, if there is one. */
  async function refresh(): Promise<void> {
    if (listeners.size === 0 || document.hidden) return
    if (!inFlight) {
      const controller = new AbortController()
      inFlight = { controller, done: load(controller.signal) }
    }
    return inFlight.done
  }

  async function load(signal: AbortSignal) {
    const next = await fetchProviderIdentities({ signal, time }).catch((error: unknown) => {
      if (!signal.aborted && errorStatus(error) === null) console.warn('[provider-status] refresh failed')
    })
    if (signal.aborted) return
    inFlight = null
    retry?.cancel()
    if (!next) {
      if (identities === EMPTY_IDENTITIES) retry = time.after(FIRST_RETRY_MS, refresh)
      return
    }
    identities = next
    for (const listener of listeners) listener()
  }

  function suspend() {
    inFlight?.controller.abort()
    interval?.cancel()
    retry?.cancel()
    inFlight = null
    interval = null
  }

  function followVisibility() {
    if (document.hidden) return suspend()
    interval ??= time.every(REFRESH_INTERVAL_MS, refresh)
    void refresh()
  }

  function forgetIfUnused() {
    if (holders === 0 && listeners.size === 0) identities = EMPTY_IDENTITIES
  }

  return {
    getSnapshot: () => identities,
    reload: refresh,
    subscribe(listener: () => void): Stop {
      listeners.add(listener)
      if (listeners.size === 1) {
        window.addEventListener('focus', refresh)
        document.addEventListener('visibilitychange', followVisibility)
        followVisibility()
      }
      return () => {
        listeners.delete(listener)
        if (listeners.size > 0) return
        window.removeEventListener('focus', refresh)
        document.removeEventListener('visibilitychange', followVisibility)
        suspend()
        forgetIfUnused()
      }
    },
    /** Keeps the list without polling, so that a hidden screen doesn't come back to an empty one. */
    hold(): Stop {
      holders++
      return () => {
        holders--
        forgetIfUnused()
      }
    },
  }
}
