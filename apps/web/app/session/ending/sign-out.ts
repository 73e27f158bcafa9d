import type { SessionIdentity } from '@zenqo/contracts/session/session-identity.ts'
import { readCurrentSessionIdentity } from '../identity/current-session.ts'
import { leaveForSignIn } from './leave-for-sign-in.ts'
import { prepareBrowserSessionDeparture } from './prepare-departure.ts'
import { isStillSession, tearDownLocalSession } from './tear-down-session.ts'

const TIMEOUT_MS = 10_000

/**
 * "local-only": the server didn't confirm it. "refused": a window has work that it can't save, and everybody stays
 * signed in. "superseded": another user is signed in by now.
 */
export type SignOutOutcome = 'signed-out' | 'local-only' | 'refused' | 'superseded'

/** Signs the user out on this computer. Once that is done, the page loads again, with the sign-in. */
export async function runSignOut(): Promise<SignOutOutcome> {
  const identity = readCurrentSessionIdentity()
  return identity ? signOutAs(identity) : 'superseded'
}

export async function signOutAs(identity: SessionIdentity): Promise<SignOutOutcome> {
  const departure = await prepareBrowserSessionDeparture(identity)
  if (!departure) return 'refused'
  let outcome: SignOutOutcome = 'superseded'
  try {
    outcome = await leave(identity)
  } finally {
    if (outcome === 'superseded') departure.cancel()
  }
  return outcome
}

async function leave(identity: SessionIdentity): Promise<SignOutOutcome> {
  if (!isStillSession(identity)) return 'superseded'
  const isConfirmed = await endSessionOnServer(identity)
  if (!isStillSession(identity)) return 'superseded'
  const cleanup = await tearDownLocalSession(identity)
  if (cleanup === 'superseded') return cleanup

  const query = new URLSearchParams({
    ...(cleanup !== 'deleted' && { local_cleanup: cleanup }),
    ...(!isConfirmed && { remote_logout: 'unconfirmed' }),
  })
  leaveForSignIn(query)
  return isConfirmed ? 'signed-out' : 'local-only'
}

async function endSessionOnServer({ userId, sessionId }: SessionIdentity): Promise<boolean> {
  try {
    const response = await fetch('/api/auth/sign-out', {
      method: 'POST',
      headers: { 'x-zenqo-expected-user-id': userId, 'x-zenqo-expected-session-id': sessionId },
      signal: AbortSignal.timeout(TIMEOUT_MS),
    })
    return response.ok
  } catch {
    return false
  }
}
