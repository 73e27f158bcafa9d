import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { SessionIdentity } from '@zenqo/contracts/session/session-identity.ts'
import { isStoreSaved } from '@zenqo/local-db/window/departure/close-for-session-end.ts'
import { z } from 'zod'
import { clearLocalSessionCredential, readCurrentSessionIdentity } from '../identity/current-session.ts'
import { rejectSavedAdmission, tryStorage } from '../saved-admission.ts'
import { leaveForSignIn } from './leave-for-sign-in.ts'
import { prepareBrowserSessionDeparture } from './prepare-departure.ts'
import { SIGN_OUT_KEY } from './remove-user-data.ts'
import { revokeDeviceCredential } from './revoke-device-credential.ts'
import { isStillSession, tearDownLocalSession, type TeardownOptions } from './tear-down-session.ts'

const TIMEOUT_MS = 10_000
/** The window shows nothing while a start waits for it. */
const RESUME_TIMEOUT_MS = 3000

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
  const departure = await withNote({ ...identity, isPrepared: false }, () => prepareBrowserSessionDeparture(identity))
  if (!departure) return 'refused'
  let outcome: SignOutOutcome = 'superseded'
  try {
    outcome = await whileLeaving(identity, () => leave(identity))
  } finally {
    if (outcome === 'superseded') departure.cancel()
  }
  return outcome
}

/**
 * Runs what ends a session. When the application is closed meanwhile, the next start goes on with it. `isPrepared`: whether
 * the local data can go then; by default, when all that was in it has been sent.
 */
export const whileLeaving = <Outcome>(
  identity: SessionIdentity,
  end: () => Promise<Outcome>,
  isPrepared?: boolean,
): Promise<Outcome> =>
  withNote({ ...identity, isPrepared: false }, async () => {
    writeNote({ ...identity, isPrepared: isPrepared ?? (await isStoreSaved(identity.userId)) })
    return end()
  })

/** For the next start, in case the application is closed meanwhile. */
const PendingSignOut = SessionIdentity.extend({
  /** Every window stands still, and the server has all they had. False also when the local database could not say so. */
  isPrepared: z.boolean(),
})
type PendingSignOut = z.infer<typeof PendingSignOut>

/** A full storage must not keep anybody signed in. */
const writeNote = (pending: PendingSignOut) =>
  tryStorage(() => localStorage.setItem(SIGN_OUT_KEY, JSON.stringify(pending)))

async function withNote<Outcome>(pending: PendingSignOut, work: () => Promise<Outcome>): Promise<Outcome> {
  writeNote(pending)
  try {
    return await work()
  } finally {
    localStorage.removeItem(SIGN_OUT_KEY)
  }
}

/** Goes on with a sign-out during which the application was closed. To be called before anything of the user is shown. */
export async function resumeSignOut(): Promise<void> {
  const pending = parseJsonAs(PendingSignOut, localStorage.getItem(SIGN_OUT_KEY))
  if (pending && isStillSession(pending)) await finish(pending)
  // Only now: this start can be cut off as well.
  localStorage.removeItem(SIGN_OUT_KEY)
}

async function finish({ isPrepared, ...identity }: PendingSignOut): Promise<void> {
  if (isPrepared) return void (await leave(identity, { discardUnsentChanges: true }, RESUME_TIMEOUT_MS))
  // Something may be unsaved, and waits for the user's return.
  await endSessionOnServer(identity, RESUME_TIMEOUT_MS)
  rejectSavedAdmission(identity.sessionId)
  await Promise.all([revokeDeviceCredential(identity.userId), clearLocalSessionCredential()])
}

async function leave(
  identity: SessionIdentity,
  options?: TeardownOptions,
  timeoutMs = TIMEOUT_MS,
): Promise<SignOutOutcome> {
  if (!isStillSession(identity)) return 'superseded'
  const isConfirmed = await endSessionOnServer(identity, timeoutMs)
  if (!isStillSession(identity)) return 'superseded'
  const cleanup = await tearDownLocalSession(identity, options)
  if (cleanup === 'superseded') return cleanup

  const query = new URLSearchParams({
    ...(cleanup !== 'deleted' && { local_cleanup: cleanup }),
    ...(!isConfirmed && { remote_logout: 'unconfirmed' }),
  })
  leaveForSignIn(query)
  return isConfirmed ? 'signed-out' : 'local-only'
}

async function endSessionOnServer({ userId, sessionId }: SessionIdentity, timeoutMs: number): Promise<boolean> {
  try {
    const response = await fetch('/api/auth/sign-out', {
      method: 'POST',
      headers: { 'x-zenqo-expected-user-id': userId, 'x-zenqo-expected-session-id': sessionId },
      signal: AbortSignal.timeout(timeoutMs),
    })
    return response.ok
  } catch {
    return false
  }
}
