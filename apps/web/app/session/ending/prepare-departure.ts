import type { SessionIdentity } from '@zenqo/contracts/session/session-identity.ts'
import { prepareLocalSessionDeparture } from '@zenqo/local-db/window/departure/session-departure.ts'
import { readCurrentSessionIdentity } from '../identity/current-session.ts'
import { coordinateSessionDeparture } from './ask-other-windows.ts'
import { departureFences } from './departure-fence.ts'
import { leaveForSignIn } from './leave-for-sign-in.ts'
import { openSessionChannel } from './session-channel.ts'

/** A sign-out that this window has begun. */
export interface Departure {
  /** Everybody goes back to work. */
  cancel(): void
}

/** Which window has work that it can't save. */
export type DepartureRefusal = 'refused' | 'refused-elsewhere'

export const REFUSED_ELSEWHERE =
  "Couldn't sign you out. Another window has unsaved changes. Save or discard them there first."

/**
 * Has every window save its work, send its changes and stand still. When one of them can't, everything is as before;
 * otherwise they stand still until the session has ended, or the departure is cancelled.
 */
export async function prepareBrowserSessionDeparture(identity: SessionIdentity): Promise<Departure | DepartureRefusal> {
  const requestId = crypto.randomUUID()
  const cancel = () => {
    departureFences.release(requestId)
    const channel = openSessionChannel(() => {})
    channel.post({ type: 'session-prepare-cancel', requestId })
    channel.close()
    // The server has ended the session meanwhile, and there is nothing to go back to.
    if (!readCurrentSessionIdentity()) leaveForSignIn()
  }
  departureFences.hold(requestId, identity)
  let refusal: DepartureRefusal = 'refused'
  const isReady = await prepareLocalSessionDeparture(identity.userId)
  if (isReady && departureFences.isHeld(requestId)) {
    departureFences.hold(requestId, identity)
    const request = { type: 'session-prepare-request', identity, preserveUnsentChanges: true, requestId } as const
    if (!(await coordinateSessionDeparture(request))) refusal = 'refused-elsewhere'
    else if (departureFences.isHeld(requestId)) return { cancel }
  }
  cancel()
  return refusal
}
