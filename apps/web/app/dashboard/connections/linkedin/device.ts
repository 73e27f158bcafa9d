import { CHAT_TURN_STOP_COPY } from '@zenqo/contracts/chat/stop-reasons.ts'
import { handshake } from '@zenqo/contracts/extension-handshake.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { errorStatus } from '@zenqo/hooks/server/server-error.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { sendToExtension } from '../../../extension/events.ts'
import { provisionExtensionForOnboarding, revokeExtensionSession } from '../../../extension/extension-session.ts'
import { isExtensionPresentNow } from '../../../extension/presence.ts'
import type { ConnectionsStore } from '../store/create-store.ts'
import { isCaptureFailure } from '../store/state.ts'
import { succeeded } from '../store/succeeded.ts'

const RECONNECT_PATH = '/api/connections/linkedin/reconnect'
const REVOKE_PATH = '/api/connections/linkedin/revoke'
const TIMEOUT_MS = 20_000

const REFUSED = 'LinkedIn could not reconnect. Try again.'
const UNFINISHED = 'We could not finish connecting. Check your connection and try again.'
const FAILURE_COPY: Partial<Record<string, string>> = {
  abandoned: 'LinkedIn sign-in was cancelled.',
  'credential-store-unavailable': 'Unlock your Mac keychain, then try again.',
  'not-provisioned': 'Your zenqo account is still connecting on this Mac. Try again shortly.',
  'not-started': 'zenqo could not start capturing on this Mac. Try again.',
  throttled: CHAT_TURN_STOP_COPY.linkedin_throttled,
}

const linkedinFailureCopy = (kind: string) => FAILURE_COPY[kind] ?? UNFINISHED

/** "browser": the server agreed, and the sign-in has to go through the browser extension. */
type ConnectOutcome = { kind: 'connected' | 'browser' } | { kind: 'failed'; message: string }

export interface LinkedInDeviceDeps {
  scope: AccountScope | null
  store: ConnectionsStore
  lifetime: AbortSignal
  reload(): Promise<void>
}
export type LinkedInDevice = ReturnType<typeof createLinkedInDevice>

/** Connects and disconnects LinkedIn on this device. The server is always told first, then the host or the extension. */
export function createLinkedInDevice({ scope, store, lifetime, reload }: LinkedInDeviceDeps) {
  let connecting: Promise<ConnectOutcome> | null = null
  const post = (path: string) => callServer(path, { method: 'POST', scope, timeoutMs: TIMEOUT_MS })

  async function runConnect(): Promise<ConnectOutcome> {
    if (!scope) return { kind: 'failed', message: REFUSED }
    try {
      await post(RECONNECT_PATH)
      const result = await globalThis.zenqoDesktop?.connectLinkedIn()
      if (!result) return { kind: 'browser' }
      if (!result.ok) {
        if (isCaptureFailure(result.error.kind)) store.setCaptureFailure(result.error.kind)
        return { kind: 'failed', message: linkedinFailureCopy(result.error.kind) }
      }
      store.setCaptureFailure(null)
      await reload()
      return { kind: 'connected' }
    } catch (error) {
      return { kind: 'failed', message: errorStatus(error) === null ? UNFINISHED : REFUSED }
    }
  }

  function syncExtension() {
    sendToExtension(handshake.EVENT_SYNC_LINKEDIN)
    sendToExtension(handshake.EVENT_CHECK_LINKEDIN_AUTH)
  }

  return {
    /** A user who closed the waiting sheet and connects again joins the sign-in that is still open. */
    connect: () => (connecting ??= runConnect().finally(() => (connecting = null))),

    /** For after the user has signed in through the extension. */
    async completeBrowser(): Promise<boolean> {
      if (!scope) return false
      const isProvisioned = await provisionExtensionForOnboarding(scope.userId)
      if (!isProvisioned || lifetime.aborted) return false
      syncExtension()
      store.setExtensionSilent(false)
      return succeeded(reload())
    },

    async disconnect(): Promise<boolean> {
      if (!scope) return false
      const isRevoked = await succeeded(post(REVOKE_PATH))
      if (!isRevoked) {
        // Perhaps only the answer was lost.
        await store.refreshConnections()
        if (store.getState().connections?.linkedin.accessAllowed !== false) return false
      }
      // The server has revoked access, so a host that fails to sign out can read nothing more.
      if (globalThis.zenqoDesktop) void succeeded(globalThis.zenqoDesktop.disconnectLinkedIn())
      else revokeExtensionSession()
      void reload()
      return true
    },

    /** On the Mac the host's own schedule syncs, so this only reloads. */
    async syncAgain(): Promise<void> {
      if (isExtensionPresentNow()) syncExtension()
      await reload()
    },
  }
}
