import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { SessionIdentity } from '@zenqo/contracts/session/session-identity.ts'
import { isStoreSaved } from '@zenqo/local-db/window/departure/close-for-session-end.ts'
import { toast } from 'sonner'
import { z } from 'zod'
import { fetchDesktopContext } from '../fetch-desktop-context.ts'
import { clearLocalSessionCredential, readCurrentSessionIdentity } from '../identity/current-session.ts'
import { rejectSavedAdmission, tryStorage } from '../saved-admission.ts'
import { leaveForSignIn } from './leave-for-sign-in.ts'
import { type DepartureRefusal, prepareBrowserSessionDeparture } from './prepare-departure.ts'
import { SIGN_OUT_KEY } from './remove-user-data.ts'
import { revokeDeviceCredential } from './revoke-device-credential.ts'
import { isStillSession, tearDownLocalSession } from './tear-down-session.ts'

const TIMEOUT_MS = 10_000
/** The window shows nothing while a start waits for it. */
const RESUME_TIMEOUT_MS = 3000

const DELETION_UNCONFIRMED = 'Couldn’t confirm that your account was deleted. Try again in Settings.'

/**
 * "local-only": the server didn't confirm it. A refusal: a window has work that it can't save, and everybody stays
 * signed in. "superseded": another user is signed in by now.
 */
export type SignOutOutcome = 'signed-out' | 'local-only' | 'superseded' | DepartureRefusal

/** Signs the user out on this computer. Once that is done, the page loads again, with the sign-in. */
export async function runSignOut(): Promise<SignOutOutcome> {
  const identity = readCurrentSessionIdentity()
  return identity ? signOutAs(identity) : 'superseded'
}

export async function signOutAs(identity: SessionIdentity): Promise<SignOutOutcome> {
  const departure = await withNote({ ...identity, isPrepared: false }, () => prepareBrowserSessionDeparture(identity))
  if (typeof departure === 'string') return departure
  let outcome: SignOutOutcome = 'superseded'
  try {
    outcome = await whileLeaving(identity, () => leave(identity))
  } finally {
    if (outcome === 'superseded') departure.cancel()
  }
  return outcome
}

/**
 * Runs what ends a session. When the application is closed meanwhile, the next start goes on with it. `deletion`: of the
 * account, which the server may refuse as long as it is only "requested".
 */
export const whileLeaving = <Outcome>(
  identity: SessionIdentity,
  end: () => Promise<Outcome>,
  deletion?: 'requested' | 'confirmed',
): Promise<Outcome> => {
  const pending = { ...identity, isPrepared: deletion === 'confirmed', isDeletionRequest: deletion === 'requested' }
  return withNote(pending, async () => {
    if (!pending.isPrepared) writeNote({ ...pending, isPrepared: await isStoreSaved(identity.userId) })
    return end()
  })
}

/** For the next start, in case the application is closed meanwhile. */
const PendingSignOut = SessionIdentity.extend({
  /** The local data can go: the server has all that was in it, or has deleted the account. False also when nobody knows. */
  isPrepared: z.boolean(),
  /** The server was asked to delete the account, and the session ends only if it does. */
  isDeletionRequest: z.boolean().default(false),
})
type PendingSignOut = z.input<typeof PendingSignOut>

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

async function finish({ isPrepared, isDeletionRequest, ...identity }: PendingSignOut): Promise<void> {
  if (isDeletionRequest && (await fetchDesktopContext(AbortSignal.timeout(RESUME_TIMEOUT_MS))).kind !== 'rejected') {
    // Shows once the dashboard does, since the user stays signed in.
    toast.error(DELETION_UNCONFIRMED, { duration: Infinity, cancel: { label: 'Close', onClick() {} } })
    return
  }
  if (isPrepared) {
    await leave(identity, true)
    return
  }
  // Only the session ends. The local data stays, since something in it may be unsaved.
  await endSessionOnServer(identity, true)
  rejectSavedAdmission(identity.sessionId)
  await Promise.all([revokeDeviceCredential(identity.userId), clearLocalSessionCredential()])
}

/** `isResumed`: an earlier run has begun it, and has seen that the local data can go. */
async function leave(identity: SessionIdentity, isResumed = false): Promise<SignOutOutcome> {
  if (!isStillSession(identity)) return 'superseded'
  const isConfirmed = await endSessionOnServer(identity, isResumed)
  if (!isStillSession(identity)) return 'superseded'
  const cleanup = await tearDownLocalSession(identity, { discardUnsentChanges: isResumed })
  if (cleanup === 'superseded') return cleanup

  const query = new URLSearchParams()
  if (cleanup !== 'deleted') query.set('local_cleanup', cleanup)
  if (!isConfirmed) query.set('remote_logout', 'unconfirmed')
  leaveForSignIn(query)
  return isConfirmed ? 'signed-out' : 'local-only'
}

async function endSessionOnServer({ userId, sessionId }: SessionIdentity, isResumed: boolean): Promise<boolean> {
  try {
    const { ok, status } = await fetch('/api/auth/sign-out', {
      method: 'POST',
      headers: { 'x-zenqo-expected-user-id': userId, 'x-zenqo-expected-session-id': sessionId },
      signal: AbortSignal.timeout(isResumed ? RESUME_TIMEOUT_MS : TIMEOUT_MS),
    })
    // The earlier run may have ended it already.
    return ok || (isResumed && status === 401)
  } catch {
    return false
  }
}
