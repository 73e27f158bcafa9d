import { errorMessage } from '@zenqo/contracts/error-message.ts'
import { z } from 'zod'
import type { PacingClock } from '../linkedin/pacing/clock.ts'
import { createMacServerPort, type MacServerPort } from '../server/server-port.ts'
import type { ServerTransport } from '../server/transport.ts'
import { readStoredDeviceCredential, type StoredCredential } from '../shell/credential/stored-credential.ts'
import type { Devlog } from '../shell/development-log.ts'
import type { KeyValueStore } from '../shell/storage/key-value-store.ts'
import type { SecretsVault } from '../shell/storage/secrets-vault.ts'
import { retryCall } from './resync/retry-call.ts'

const DISCONNECTED_USER_KEY = 'linkedin-disconnected-user'
const LINKEDIN_ACCESS_PATH = '/api/extension/v1/linkedin-access'
const AccessGranted = z.object({ allowed: z.literal(true) })

export type TokenState = 'absent' | 'present' | 'unavailable'

/** The credential that a long piece of work began with. */
export interface Owner {
  userId: string
  deviceId: string
  /** Signs with that credential alone, so that one user's data never goes out under the next user's token. */
  server: MacServerPort
  /** Check it before every write. False once the credential is replaced or the work is called off. */
  owns(): boolean
}

/** Whom the daemon works for. Every call reads the vault afresh. */
export interface DeviceAccount {
  credential(): StoredCredential | null
  token(): string | null
  tokenState(): TokenState
  /** The product server, under the token of this moment. */
  server(): MacServerPort
  /** Null without a credential. The signal is that of the job which the work belongs to. */
  beginWork(signal?: AbortSignal): Owner | null
  /** Makes `owns` false for all work under way. */
  callOffWork(): void
  /** Calls off all work, and begins none until another credential has replaced this one. */
  retireCredential(): void
  /** Asks the server whether this user's LinkedIn may be read. A failure is a no, once retries have failed too. */
  hasSyncAccess(): Promise<boolean>
  /** Settles once `isDisconnected` knows what the last run left. */
  readonly restored: Promise<void>
  /** Whether the current user, not a former one, has disconnected LinkedIn on this device, or is being replaced. */
  isDisconnected(): boolean
  /** Takes effect at once; `saveDisconnected` makes it last. */
  setDisconnected(isDisconnected: boolean): void
  saveDisconnected(): Promise<void>
}

export function createDeviceAccount(deps: {
  vault: SecretsVault
  store: KeyValueStore
  transport: ServerTransport
  clock: Pick<PacingClock, 'sleep'>
  devlog: Devlog
  /** The server refused the stored token. */
  onTokenRejected(path: string, token: string): void
}): DeviceAccount {
  const { vault, store } = deps
  let generation = 0
  let disconnectedUserId = ''
  let retiredToken: string | null = null

  function read(): StoredCredential | null | 'unavailable' {
    try {
      return readStoredDeviceCredential(vault)
    } catch {
      return 'unavailable'
    }
  }
  function credential() {
    const stored = read()
    return stored === 'unavailable' ? null : stored
  }
  const token = () => credential()?.deviceToken ?? null

  const serverFor = (pinned: string | null) =>
    createMacServerPort(deps.transport, {
      getToken: () => pinned,
      onTokenRejected(path) {
        // A late refusal of a replaced token says nothing about the new one.
        if (pinned !== null && pinned === token()) deps.onTokenRejected(path, pinned)
      },
    })

  function beginWork(signal?: AbortSignal): Owner | null {
    const current = credential()
    if (!current || current.deviceToken === retiredToken) return null
    const { userId, deviceId, deviceToken } = current
    const begunIn = generation
    const owns = () => begunIn === generation && !signal?.aborted && token() === deviceToken
    return { userId, deviceId, server: serverFor(deviceToken), owns }
  }

  return {
    credential,
    token,
    beginWork,
    tokenState() {
      const stored = read()
      if (stored === 'unavailable') return stored
      return stored ? 'present' : 'absent'
    },
    server: () => serverFor(token()),
    callOffWork() {
      generation++
    },
    retireCredential() {
      generation++
      retiredToken = token()
    },
    async hasSyncAccess() {
      const owner = beginWork()
      if (!owner) return false
      async function ask(server: MacServerPort) {
        const answer = await server.callNative(LINKEDIN_ACCESS_PATH)
        const isLost = !answer.ok && (answer.error.kind === 'transport' || answer.error.status >= 500)
        // `retryCall` then asks again. A refusal would put off the first sweep after a connect by an hour.
        if (isLost) throw new Error('No answer')
        return answer.ok && AccessGranted.safeParse(answer.data).success
      }
      const isAllowed = await retryCall(deps, owner, () => ask(owner.server)).catch(() => false)
      return isAllowed && owner.owns()
    },
    restored: store.get(DISCONNECTED_USER_KEY).then(
      userId => {
        disconnectedUserId = userId ?? ''
      },
      error => deps.devlog(`[daemon] disconnect restore failed: ${errorMessage(error)}`),
    ),
    isDisconnected() {
      const current = credential()
      return current !== null && (current.userId === disconnectedUserId || current.deviceToken === retiredToken)
    },
    setDisconnected(isDisconnected) {
      disconnectedUserId = isDisconnected ? (credential()?.userId ?? '') : ''
    },
    saveDisconnected: () => store.set(DISCONNECTED_USER_KEY, disconnectedUserId),
  }
}
