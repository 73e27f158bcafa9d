import {
  type DeviceCredentialState,
  ProvisionBundle,
  type ProvisionResult,
} from '@zenqo/contracts/desktop/device-credential.ts'
import { uuid } from '@zenqo/contracts/fields.ts'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { z } from 'zod'
import type { KeyValueStore } from '../storage/key-value-store.ts'
import type { SecretsVault } from '../storage/secrets-vault.ts'
import { DEVICE_CREDENTIAL_KEY, inspectStoredDeviceCredential } from './stored-credential.ts'

/** Outlives the credential, so that the next sign-in on this computer can present the same device. */
export const DEVICE_IDENTITY_KEY = 'device-identity-v1'
const SavedIdentitySchema = z.strictObject({ userId: uuid, deviceId: uuid })

/** Names the user whose credential is to go, from the first attempt until it is gone or another one is kept. */
const OWED_REVOCATION_KEY = 'credential:owed-revocation'

/** Written by older releases; never read. */
const LEGACY_KEYS = ['device-token', 'provision-meta']

export type CredentialTransition = 'provisioned' | 'revoked'

export interface Provisioning {
  provision(bundle: unknown): Promise<ProvisionResult>
  /**
   * Removes the credential. Returns false, and leaves it, if it is another user's or cannot be read. A failed removal
   * throws once the others are done.
   */
  revoke(expectedUserId: string): Promise<boolean>
  /** Makes up for a revocation that an earlier run could not finish. */
  finishRevocation(): Promise<void>
  credentialState(): DeviceCredentialState
  /** The device id to sign in with; null on a computer that never had one. Throws when it cannot tell. */
  savedDeviceId(): string | null
}

export function createProvisioning(
  { vault, store }: { vault: SecretsVault; store: KeyValueStore },
  lifecycle: {
    onCredentialTransition(kind: CredentialTransition): void
    /** Called before the credential of another user than the last one's is kept. */
    forgetFormerUser(): Promise<void>
  },
): Provisioning {
  // One at a time: a revocation must not slip into a provisioning that waits.
  let lastTurn: Promise<unknown> = Promise.resolve()
  const inTurn = <Answer>(work: () => Answer | Promise<Answer>): Promise<Answer> => {
    const turn = lastTurn.then(work)
    lastTurn = turn.catch(() => {})
    return turn
  }

  const keep = async (bundle: ProvisionBundle) => {
    if (isAnotherUser(vault, bundle.userId)) await lifecycle.forgetFormerUser()
    vault.put(DEVICE_CREDENTIAL_KEY, JSON.stringify({ version: 1, ...bundle }))
    lifecycle.onCredentialTransition('provisioned')
    for (const key of LEGACY_KEYS) vault.clear(key)
    await store.remove(OWED_REVOCATION_KEY)
  }

  const remove = async () => {
    const state = inspectStoredDeviceCredential(vault)
    if (state.kind === 'present') saveIdentity(vault, state)
    runAll([
      ...[DEVICE_CREDENTIAL_KEY, ...LEGACY_KEYS].map(key => () => vault.clear(key)),
      () => lifecycle.onCredentialTransition('revoked'),
    ])
    await store.remove(OWED_REVOCATION_KEY)
  }

  return {
    provision: untrusted =>
      inTurn(async () => {
        const bundle = ProvisionBundle.safeParse(untrusted)
        if (!bundle.success) return { ok: false, error: bundle.error.issues.map(({ message }) => message).join('; ') }
        try {
          await keep(bundle.data)
          return { ok: true }
        } catch (error) {
          return { ok: false, error: (error instanceof Error && error.message) || 'vault-write-failed' }
        }
      }),
    revoke: expectedUserId =>
      inTurn(async () => {
        const state = inspectStoredDeviceCredential(vault)
        if (state.kind === 'present' && state.userId !== expectedUserId) return false
        // On a full disk the removal itself can still succeed.
        await store.set(OWED_REVOCATION_KEY, expectedUserId).catch(() => {})
        if (state.kind === 'unavailable') return false
        await remove()
        return true
      }),
    finishRevocation: () =>
      inTurn(async () => {
        if ((await store.get(OWED_REVOCATION_KEY)) !== null) await remove()
      }),
    credentialState: () => inspectStoredDeviceCredential(vault),
    savedDeviceId() {
      const state = inspectStoredDeviceCredential(vault)
      if (state.kind === 'present') return state.deviceId
      if (state.kind === 'unavailable') throw new Error('device identity unavailable')
      const text = vault.get(DEVICE_IDENTITY_KEY)
      if (text === null) return null
      const identity = parseJsonAs(SavedIdentitySchema, text)
      if (!identity) throw new Error('device identity unavailable')
      return identity.deviceId
    },
  }
}

/** Whether the last user of this computer was, or may have been, another one. Much of what it stores names no user. */
function isAnotherUser(vault: SecretsVault, userId: string) {
  const state = inspectStoredDeviceCredential(vault)
  if (state.kind === 'present') return state.userId !== userId
  const last = parseJsonAs(SavedIdentitySchema, vault.get(DEVICE_IDENTITY_KEY))
  return last ? last.userId !== userId : state.kind === 'unavailable'
}

function saveIdentity(vault: SecretsVault, { userId, deviceId }: { userId: string; deviceId: string }) {
  try {
    vault.put(DEVICE_IDENTITY_KEY, JSON.stringify({ userId, deviceId }))
  } catch {
    // The next sign-in then gets a new device id.
  }
}

/** Runs every step, also after one has failed, and then throws the first failure. */
function runAll(steps: (() => void)[]) {
  const failures: unknown[] = []
  for (const step of steps) {
    try {
      step()
    } catch (error) {
      failures.push(error)
    }
  }
  if (failures.length > 0) throw failures[0]
}
