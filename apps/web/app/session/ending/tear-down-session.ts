import { sameIdentity, type SessionIdentity } from '@zenqo/contracts/session/session-identity.ts'
import { sleep, systemTime } from '@zenqo/contracts/time.ts'
import { closeLocalDbForSessionTeardown } from '@zenqo/local-db/window/departure/close-for-session-end.ts'
import { revokeExtensionSession } from '../../extension/extension-session.ts'
import { isExtensionPresentNow } from '../../extension/presence.ts'
import { deleteChatTranscripts } from '../chat-transcripts.ts'
import { clearLocalSessionCredential, readCurrentSessionIdentity } from '../identity/current-session.ts'
import { readSavedAdmission, rejectedSession, rejectSavedAdmission } from '../saved-admission.ts'
import { broadcastSessionEnded } from './ask-other-windows.ts'
import { clearStorageOf, deleteLocalDatabase } from './remove-user-data.ts'
import { revokeDeviceCredential } from './revoke-device-credential.ts'

/** The extension doesn't confirm a revocation, so it gets this long before the page goes on. */
const EXTENSION_REVOKE_MS = 200

/**
 * "preserved": the local database stayed, since a window has something in it that the server doesn't, or has it open.
 * "unavailable": this page has no databases. "superseded": another user is signed in by now, and their data stays.
 */
export type Teardown = 'deleted' | 'preserved' | 'unavailable' | 'superseded'

export interface TeardownOptions {
  /** Deletes also what the server doesn't have. Default: false. */
  discardUnsentChanges?: boolean
}

/**
 * Whether nobody else has signed in since. The session itself may be gone from here already: the server has ended it,
 * and any check finds that out.
 */
export function isStillSession(identity: SessionIdentity): boolean {
  const present = readCurrentSessionIdentity()
  if (present) return sameIdentity(present, identity)
  return rejectedSession() === identity.sessionId || sameIdentity(readSavedAdmission()?.context ?? null, identity)
}

/** Removes all that a session has left on this computer, in every window. The next start erases it from the disk. */
export async function tearDownLocalSession(
  identity: SessionIdentity,
  options: TeardownOptions = {},
): Promise<Teardown> {
  try {
    return await tearDownSessionStores(identity, options)
  } finally {
    // Transcripts are only a cache of the server's, so they go whatever became of the other stores.
    await deleteChatTranscripts()
  }
}

async function tearDownSessionStores(
  identity: SessionIdentity,
  { discardUnsentChanges = false }: TeardownOptions,
): Promise<Teardown> {
  const isCurrent = () => isStillSession(identity)
  if (!isCurrent()) return 'superseded'

  const preserveUnsentChanges = !discardUnsentChanges
  const closing = closeLocalDbForSessionTeardown(preserveUnsentChanges, identity.userId).catch(() => false)
  const revoking = revokeDeviceCredential(identity.userId)
  rejectSavedAdmission(identity.sessionId)
  await clearLocalSessionCredential()
  const [isClosed, haveOthersLeft] = await Promise.all([
    closing,
    broadcastSessionEnded(identity, preserveUnsentChanges),
    revoking,
    endExtensionSession(),
  ])
  if (!isCurrent()) return 'superseded'

  const outcome = isClosed && haveOthersLeft ? await deleteLocalDatabase(identity.userId) : 'preserved'
  if (!isCurrent()) return 'superseded'
  clearStorageOf(identity.userId, localStorage)
  clearStorageOf(identity.userId, sessionStorage)
  return outcome
}

async function endExtensionSession(): Promise<void> {
  if (!isExtensionPresentNow()) return
  revokeExtensionSession()
  await sleep(systemTime, EXTENSION_REVOKE_MS)
}
