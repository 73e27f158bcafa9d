import { sameIdentity, type SessionIdentity } from '@zenqo/contracts/session/session-identity.ts'
import { systemTime, type Time, type Timer } from '@zenqo/contracts/time.ts'

/** The longest that one fence holds a window. */
export const SESSION_DEPARTURE_FENCE_MS = 60_000

/** Has the window stand still while its user leaves: it takes no input as long as any fence is held. */
export interface DepartureFences {
  /** A second hold for the same request lasts again. */
  hold(requestId: string, identity: SessionIdentity): void
  release(requestId: string): void
  /** Without an id: whether the window stands still at all. */
  isHeld(requestId?: string): boolean
  /** Releases those of every other session. */
  keepOnly(identity: SessionIdentity): void
}

export function createDepartureFences(time: Time = systemTime): DepartureFences {
  const fences = new Map<string, { identity: SessionIdentity; expiry: Timer }>()
  /** How the page was before the first fence. */
  let before: { inert: boolean; focused: Element | null } | null = null

  function release(requestId: string) {
    const fence = fences.get(requestId)
    if (!fence) return
    fence.expiry.cancel()
    fences.delete(requestId)
    if (fences.size > 0 || !before) return
    const { inert, focused } = before
    before = null
    document.body.inert = inert
    if (!inert && focused instanceof HTMLElement && focused.isConnected) focused.focus()
  }

  return {
    hold(requestId, identity) {
      fences.get(requestId)?.expiry.cancel()
      before ??= { inert: document.body.inert, focused: document.activeElement }
      document.body.inert = true
      fences.set(requestId, {
        identity,
        expiry: time.after(SESSION_DEPARTURE_FENCE_MS, () => release(requestId)),
      })
    },
    release,
    isHeld: requestId => (requestId === undefined ? fences.size > 0 : fences.has(requestId)),
    keepOnly(identity) {
      for (const [requestId, fence] of fences) if (!sameIdentity(fence.identity, identity)) release(requestId)
    },
  }
}

/** This window's. */
export const departureFences = createDepartureFences()
