import { errorMessage } from '@zenqo/contracts/error-message.ts'
import { isSameJson } from '@zenqo/contracts/json.ts'
import { LINKEDIN_LOCAL_TOOL_ENGINE_VERSION } from '@zenqo/contracts/local-tools/attestation.ts'
import { LOCAL_TOOL_CAPABILITIES, LOCAL_TOOL_PROTOCOL_VERSION } from '@zenqo/contracts/local-tools/records.ts'
import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import type { KeyValueStore } from '../../shell/storage/key-value-store.ts'
import type { LocalToolCredential } from '../credential.ts'
import type { LocalToolProviderBinding } from '../markers/marker.ts'
import type { LocalToolServer } from '../server-routes.ts'
import type { LiveSession, SessionFailure } from './live-session.ts'
import { createSessionBindings } from './session-binding.ts'

/** A ticket must outlast the commit and the start. */
const TICKET_EXPIRY_SAFETY_MS = 5000

export interface Capability {
  ticket: string
  expiresAt: string
  binding: LocalToolProviderBinding
}

export interface AuthorityError {
  kind: 'storage_error' | 'session_unavailable' | 'server_error' | 'binding_mismatch'
  reason: string
}

export interface SessionAuthorityOptions {
  store: KeyValueStore
  strictRead: () => Promise<Result<LiveSession, SessionFailure>>
  /** Compares the cookie alone. */
  recheckSession: (fingerprint: string) => Promise<{ ok: boolean }>
  createSession: LocalToolServer['createSession']
  serverNow: () => number
}

const sessionOf = (binding: LocalToolProviderBinding): LiveSession => ({
  fingerprint: binding.sessionFingerprint,
  memberId: binding.linkedinMemberId,
})
const withSortedCapabilities = (binding: { capabilities: string[] }) => ({
  ...binding,
  capabilities: binding.capabilities.toSorted(),
})

/** Attests the live LinkedIn session to the server, which gives a ticket for one mission. */
export function createMacLocalToolSessionAuthority({
  store,
  strictRead,
  recheckSession,
  createSession,
  serverNow,
}: SessionAuthorityOptions) {
  const bindings = createSessionBindings(store)
  const tickets = new Map<string, { capability: Capability; credential: LocalToolCredential }>()

  let lastLive: LiveSession | null = null
  /**
   * While LinkedIn throttles, an unchanged cookie is enough. The read itself then reports the throttling. A failure
   * here would say that the user has to sign in.
   */
  async function readLive(): Promise<Result<LiveSession, SessionFailure>> {
    const live = await strictRead()
    if (live.ok) lastLive = live.data
    if (live.ok || live.error !== 'unavailable' || !lastLive) return live
    return (await recheckSession(lastLive.fingerprint)).ok ? ok(lastLive) : live
  }

  async function requestTicket(
    missionId: string,
    credential: LocalToolCredential,
    binding: LocalToolProviderBinding,
  ): Promise<Result<Capability, AuthorityError>> {
    const attested = {
      platform: 'mac_daemon' as const,
      linkedinSessionId: binding.linkedinSessionId,
      linkedinMemberId: binding.linkedinMemberId,
      engineVersion: LINKEDIN_LOCAL_TOOL_ENGINE_VERSION,
      capabilities: [...LOCAL_TOOL_CAPABILITIES],
    }
    const observedAt = new Date(serverNow()).toISOString()
    const response = await createSession(credential, {
      protocolVersion: LOCAL_TOOL_PROTOCOL_VERSION,
      missionId,
      observedAt,
      ...attested,
    })
    if (!response.ok) return err({ kind: 'server_error', reason: response.error.message })
    const { ticket, expiresAt, binding: echoed } = response.data
    return isSameJson(withSortedCapabilities(echoed), withSortedCapabilities(attested))
      ? ok({ ticket, expiresAt, binding })
      : err({ kind: 'binding_mismatch', reason: 'server returned a different host binding' })
  }

  return {
    /** Also for a cached ticket LinkedIn is asked who is signed in. */
    async acquire(
      { missionId }: { missionId: string },
      credential: LocalToolCredential,
    ): Promise<Result<Capability, AuthorityError>> {
      const live = await readLive()
      if (!live.ok) return err({ kind: 'session_unavailable', reason: live.error })
      const key = `${credential.userId}:${missionId}`
      const cached = tickets.get(key)
      const isReusable =
        cached &&
        isSameJson(cached.credential, credential) &&
        isSameJson(sessionOf(cached.capability.binding), live.data) &&
        Date.parse(cached.capability.expiresAt) > serverNow() + TICKET_EXPIRY_SAFETY_MS
      if (isReusable) return ok(cached.capability)

      let binding: LocalToolProviderBinding
      try {
        binding = await bindings.resolveBinding(live.data, credential)
      } catch (error) {
        return err({ kind: 'storage_error', reason: errorMessage(error) })
      }
      const acquired = await requestTicket(missionId, credential, binding)
      if (acquired.ok) tickets.set(key, { capability: acquired.data, credential })
      return acquired
    },

    /**
     * The stored session id, the cookie and the member must all still be those of the read. If LinkedIn can't say who is
     * signed in, as when it throttles, the cookie is enough: otherwise a finished read would be thrown away.
     */
    async isProviderBindingCurrent(binding: LocalToolProviderBinding, credential: LocalToolCredential) {
      const storedId = await bindings.find(sessionOf(binding), credential).catch(() => null)
      if (storedId !== binding.linkedinSessionId) return false
      const live = await strictRead()
      if (live.ok) return isSameJson(live.data, sessionOf(binding))
      const isSessionLost = live.error === 'no_session' || live.error === 'checkpoint_required'
      return !isSessionLost && (await recheckSession(binding.sessionFingerprint)).ok
    },
  }
}
export type MacLocalToolSessionAuthority = ReturnType<typeof createMacLocalToolSessionAuthority>
