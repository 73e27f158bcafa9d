import type { LocalToolContinuationResponse, LocalToolHostIdentity } from '@zenqo/contracts/local-tools/host-answers.ts'
import {
  type ContinueLocalToolChat,
  continueLocalToolChatSchema,
  LOCAL_TOOL_PROTOCOL_VERSION,
} from '@zenqo/contracts/local-tools/records.ts'
import type { ServerTransport } from '../server/transport.ts'
import type { MacLocalToolCredentialLifecycle } from './credential-lifecycle.ts'
import type { LocalToolCredential } from './credential.ts'
import type { Collaborators } from './executor/collaborators.ts'
import { LocalToolHostExecutor } from './executor/executor.ts'
import type { LocalToolProviderBinding } from './markers/marker.ts'
import { isOwnedBy } from './pinned-credentials.ts'
import { continueMacLocalToolChat, refuseContinuation as refuse } from './server-routes.ts'

/** The server has not settled the read yet, or is away. The page asks again each second. */
const POLLED_STATUSES = [202, 503]

/** Adds this device's identity, and the continuation of a chat turn after its read. */
export class MacLocalToolHost extends LocalToolHostExecutor {
  readonly #transport: ServerTransport
  readonly #lifecycle: MacLocalToolCredentialLifecycle
  /** Pointers that the page is polling. Asking LinkedIn at every poll would be hundreds of requests on the user's account. */
  readonly #polled = new Set<string>()

  constructor(collaborators: Collaborators, transport: ServerTransport, lifecycle: MacLocalToolCredentialLifecycle) {
    super(collaborators)
    this.#transport = transport
    this.#lifecycle = lifecycle
  }

  getIdentity(): LocalToolHostIdentity | null {
    const credential = this.collaborators.credentials.pin()
    return credential && { protocolVersion: LOCAL_TOOL_PROTOCOL_VERSION, deviceId: credential.fleetDeviceId }
  }

  /** Deletes the people that reads have found. */
  forgetPeople() {
    return this.collaborators.markers.forgetPeople()
  }

  async continueChat(input: unknown): Promise<LocalToolContinuationResponse> {
    const { markers, credentials } = this.collaborators
    const { data: pointer } = continueLocalToolChatSchema.safeParse(input)
    if (!pointer) return refuse(400, 'invalid_request')
    const listed = await markers.list()
    if (!listed.ok) return refuse(503, listed.error)
    const [marker, ambiguous] = listed.data
      .filter(marker => marker.state === 'finished')
      .filter(
        ({ missionId, expectedMissionVersion }) =>
          missionId === pointer.missionId && expectedMissionVersion === pointer.expectedMissionVersion,
      )
    if (!marker || ambiguous) return refuse(409, 'binding_mismatch')
    const credential = credentials.pin()
    if (!credential) return refuse(401, 'not_authenticated')
    return isOwnedBy(marker, credential)
      ? this.#relay(pointer, credential, marker.providerBinding)
      : refuse(409, 'binding_mismatch')
  }

  /** Before and after the server's answer, credential and LinkedIn session must be those of the read. */
  async #relay(
    pointer: ContinueLocalToolChat,
    credential: LocalToolCredential,
    binding: LocalToolProviderBinding | null,
  ) {
    const { credentials, authority, recheckSession, runWithProviderLease } = this.collaborators
    const signal = this.#lifecycle.begin(credential.generation)
    if (!signal) return refuse(409, 'credential_changed')

    async function findChange({ isCookieEnough }: { isCookieEnough: boolean }) {
      if (binding && credentials.isCurrent(credential)) {
        const isCurrent = isCookieEnough
          ? (await recheckSession(binding.sessionFingerprint)).ok
          : await runWithProviderLease(() => authority.isProviderBindingCurrent(binding, credential))
        if (!isCurrent) return refuse(409, 'provider_binding_changed')
      }
      return credentials.isCurrent(credential) ? null : refuse(409, 'credential_changed')
    }

    const key = `${pointer.missionId}:${pointer.expectedMissionVersion}`
    const wasPolled = this.#polled.delete(key)
    const change = await findChange({ isCookieEnough: wasPolled })
    if (change) return change
    const response = await continueMacLocalToolChat(this.#transport, credential, pointer, signal)
    const isPolledAgain = POLLED_STATUSES.includes(response.status)
    if (isPolledAgain) this.#polled.add(key)
    return (await findChange({ isCookieEnough: isPolledAgain })) ?? response
  }
}
