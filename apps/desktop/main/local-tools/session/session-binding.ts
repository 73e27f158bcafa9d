import { randomUUID } from 'node:crypto'
import { boundedText } from '@zenqo/contracts/fields.ts'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { opaqueSessionId } from '@zenqo/contracts/local-tools/attestation.ts'
import { z } from 'zod'
import { createSerialQueue } from '../../linkedin/serial-queue.ts'
import type { KeyValueStore } from '../../shell/storage/key-value-store.ts'
import type { LocalToolCredential } from '../credential.ts'
import { type LocalToolProviderBinding, sessionFingerprint } from '../markers/marker.ts'
import { isOwnedBy, ownerOf } from '../pinned-credentials.ts'
import type { LiveSession } from './live-session.ts'

const SESSION_BINDING_KEY = 'agent-local-tool-linkedin-session-v1'

const bindingSchema = z.strictObject({
  version: z.literal(1),
  ownerUserId: boundedText(1, 200),
  ownerDeviceId: z.uuid(),
  sessionId: opaqueSessionId,
  fingerprint: sessionFingerprint,
  memberId: boundedText(1, 200),
})

/** Gives one owner's LinkedIn session a stable opaque id, by which the server knows it. Its operations throw on a storage failure. */
export function createSessionBindings(store: KeyValueStore) {
  // Two resolutions at once must not both make a new id for the same session.
  const serializeBinding = createSerialQueue()

  async function find({ fingerprint, memberId }: LiveSession, credential: LocalToolCredential) {
    const text = await store.get(SESSION_BINDING_KEY)
    if (text === null) return null
    const stored = parseJsonAs(bindingSchema, text)
    if (!stored) throw new Error('stored LinkedIn session binding is invalid')
    const isSame = isOwnedBy(stored, credential) && stored.fingerprint === fingerprint && stored.memberId === memberId
    return isSame ? stored.sessionId : null
  }

  async function create(live: LiveSession, credential: LocalToolCredential) {
    const sessionId = randomUUID()
    await store.set(SESSION_BINDING_KEY, JSON.stringify({ version: 1, ...ownerOf(credential), sessionId, ...live }))
    return sessionId
  }

  return {
    /** The stored id, if it is that of this owner, cookie and member. */
    find,
    resolveBinding: (live: LiveSession, credential: LocalToolCredential) =>
      serializeBinding(async (): Promise<LocalToolProviderBinding> => ({
        linkedinSessionId: (await find(live, credential)) ?? (await create(live, credential)),
        linkedinMemberId: live.memberId,
        sessionFingerprint: live.fingerprint,
      })),
  }
}
