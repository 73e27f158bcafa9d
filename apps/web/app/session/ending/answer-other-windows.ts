import { sameIdentity, type SessionIdentity } from '@zenqo/contracts/session/session-identity.ts'
import type { Stop } from '@zenqo/contracts/time.ts'
import { closeLocalDbForSessionTeardown } from '@zenqo/local-db/window/departure/close-for-session-end.ts'
import { prepareLocalSessionDeparture } from '@zenqo/local-db/window/departure/session-departure.ts'
import { clearLocalSessionCredential, readCurrentSessionIdentity } from '../identity/current-session.ts'
import { rejectSavedAdmission } from '../saved-admission.ts'
import { departureFences } from './departure-fence.ts'
import { clearStorageOf } from './remove-user-data.ts'
import { openSessionChannel, type SessionRequest } from './session-channel.ts'

export interface SessionListener {
  /** Whose dashboard this window shows from now on. Before the first one it answers nobody. */
  bind(identity: SessionIdentity): void
  stop: Stop
}

/** Has this window take part when another one signs out. `leave` brings it to the sign-in. */
export function answerOtherWindows(leave: () => void): SessionListener {
  /** Stays after the session has ended here, since another window may yet ask how that went. */
  let bound: SessionIdentity | null = null
  const handled = new Set<string>()

  const channel = openSessionChannel(message => {
    if (message.type === 'session-prepare-cancel') departureFences.release(message.requestId)
    if (message.type === 'session-prepare-request' || message.type === 'session-end-request') void answer(message)
  })

  async function answer(request: SessionRequest) {
    const { type, requestId, preserveUnsentChanges } = request
    const identity = bound && (readCurrentSessionIdentity() ?? bound)
    if (!identity || handled.has(requestId) || !sameIdentity(request.identity, identity)) return
    handled.add(requestId)
    const report = (status: 'closing' | 'closed' | 'preserved') =>
      channel.post({ type: 'session-end-ack', status, requestId })
    report('closing')
    if (type === 'session-prepare-request') {
      departureFences.hold(requestId, identity)
      // Only the window of the sign-out asks about what can't be saved.
      const isSavable = !document.querySelector('[data-unsaved-input]')
      const isReady =
        isSavable && (await prepareLocalSessionDeparture(identity.userId)) && departureFences.isHeld(requestId)
      if (!isReady) departureFences.release(requestId)
      return report(isReady ? 'closed' : 'preserved')
    }
    const closing = closeLocalDbForSessionTeardown(preserveUnsentChanges, identity.userId)
    void clearLocalSessionCredential()
    clearStorageOf(identity.userId, sessionStorage)
    rejectSavedAdmission(identity.sessionId)
    report((await closing.catch(() => false)) ? 'closed' : 'preserved')
    leave()
  }

  return {
    bind(identity) {
      bound = identity
      departureFences.keepOnly(identity)
    },
    stop: channel.close,
  }
}
