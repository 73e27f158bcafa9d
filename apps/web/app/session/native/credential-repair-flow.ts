import { errorMessage } from '@zenqo/contracts/error-message.ts'
import type { DeviceCredentialState } from '@zenqo/contracts/desktop/device-credential.ts'
import type { AuthRejectionDelivery, LoginProvider } from '@zenqo/contracts/desktop/sign-in.ts'
import type { ZenqoDesktop } from '@zenqo/contracts/desktop-bridge.ts'
import type { Time, Timer } from '@zenqo/contracts/time.ts'
import type { RepairResult } from './repair-credential.ts'

/** How long the user has for a new sign-in in the system's browser. The host's own attempts live as long. */
export const NATIVE_AUTH_ATTEMPT_TTL_MS = 10 * 60_000

export interface CredentialRepairDeps {
  host: Pick<
    ZenqoDesktop,
    'getDeviceCredentialState' | 'openLogin' | 'getAuthAttemptId' | 'ackAuthNonce' | 'ackAuthRejection'
  >
  /** Resolves once it is known: the user whose dashboard this window shows, or null while it shows a sign-in. */
  signedInUser(): Promise<string | null>
  completeFirstSignIn(nonce: string): Promise<void>
  provisionAbsent(userId: string): Promise<RepairResult>
  repairFromNonce(repair: { nonce: string; userId: string; deviceId: string | null }): Promise<RepairResult>
  /** In the browser the user chose another account than the one that is signed in here. */
  onOtherAccount(): void
  resolveProvider(userId: string): Promise<LoginProvider | null>
  time: Time
  log(message: string): void
}

export interface CredentialRepairFlow {
  /** Signs the user in with it, or renews the device credential of the user who is signed in. */
  receiveNonce(nonce: string, deliveryId: string): void
  /** Gets the host a credential when it has none. */
  repairAbsentCredential(): void
  /** The server refuses the host's credential, or the user wants to sign in again. */
  requestServerReauthentication(): void
  /** True when a user is signed in: the refusal then was of a renewal, and nobody needs to see it. */
  consumeRejectionIfAuthenticated(refusal: AuthRejectionDelivery): Promise<boolean>
  dispose(): void
}

interface Reauthentication {
  /** The device that the new credential is for; null for a new one. */
  deviceId: string | null
  /** Null until the browser has opened. */
  attemptId: string | null
  expiry: Timer
}

/** Takes every sign-in that reaches the page, one at a time, and keeps the host's device credential alive. */
export function createCredentialRepairFlow(deps: CredentialRepairDeps): CredentialRepairFlow {
  const { host, signedInUser, time, log } = deps
  const deliveries = new Set<string>()
  const exchanged = new Set<string>()
  /** At most one at a time, so that the user isn't sent to the browser twice. */
  let open: Reauthentication | null = null
  let lastWork: Promise<void> = Promise.resolve()
  let isDisposed = false

  const inTurn = (name: string, work: () => Promise<void>) => {
    lastWork = lastWork
      .then(() => (isDisposed ? undefined : work()))
      .catch(error => log(`[auth] ${name}: ${errorMessage(error)}`))
  }
  const readCredential = () =>
    host.getDeviceCredentialState().catch((): DeviceCredentialState => ({ kind: 'unavailable' }))

  function end(reauthentication: Reauthentication | null) {
    if (!reauthentication || reauthentication !== open) return
    reauthentication.expiry.cancel()
    open = null
  }

  async function reauthenticate(userId: string, deviceId: string | null) {
    if (isDisposed || open) return
    const begun: Reauthentication = {
      deviceId,
      attemptId: null,
      expiry: time.after(NATIVE_AUTH_ATTEMPT_TTL_MS, () => end(begun)),
    }
    open = begun
    const provider = await deps.resolveProvider(userId).catch(() => null)
    if (open !== begun) return
    begun.attemptId = provider && (await host.openLogin(provider).catch(() => null))
    if (begun.attemptId === null) end(begun)
  }

  async function takeNonce(nonce: string, deliveryId: string) {
    const userId = await signedInUser()
    if (isDisposed) return
    if (exchanged.has(nonce)) return void (await host.ackAuthNonce(deliveryId))
    exchanged.add(nonce)
    if (userId === null) {
      await deps.completeFirstSignIn(nonce).catch(error => log(`[auth] sign-in failed: ${errorMessage(error)}`))
      return void (await host.ackAuthNonce(deliveryId))
    }
    const credential = await readCredential()
    if (credential.kind === 'unavailable') {
      // The host keeps the delivery for a while, for the next page.
      exchanged.delete(nonce)
      return log('[auth] retained repair nonce until credential identity is readable')
    }
    const deviceId = open ? open.deviceId : deviceOf(credential, userId)
    const result = await deps.repairFromNonce({ nonce, userId, deviceId })
    if (!result.ok) log(`[auth] credential repair refused: ${result.error}`)
    if (!result.ok && result.error === 'account-mismatch') deps.onOtherAccount()
    end(open)
    await host.ackAuthNonce(deliveryId)
  }

  return {
    receiveNonce(nonce, deliveryId) {
      if (deliveries.has(deliveryId)) return
      deliveries.add(deliveryId)
      inTurn('nonce routing failed', () => takeNonce(nonce, deliveryId))
    },
    repairAbsentCredential: () =>
      inTurn('absent credential repair failed', async () => {
        const userId = await signedInUser()
        if (userId === null || (await readCredential()).kind !== 'absent') return
        const result = await deps.provisionAbsent(userId)
        if (result.ok) return
        if (result.error === 'reauth-required') return void reauthenticate(userId, null)
        log(`[auth] absent credential repair failed: ${result.error}`)
      }),
    async requestServerReauthentication() {
      const userId = await signedInUser()
      if (userId === null) return
      const credential = await readCredential()
      if (credential.kind !== 'unavailable') return reauthenticate(userId, deviceOf(credential, userId))
      log('[auth] credential identity unavailable; explicit repair not opened')
    },
    async consumeRejectionIfAuthenticated({ deliveryId, attemptId }) {
      if ((await signedInUser()) === null) return false
      const current = await host.getAuthAttemptId().catch(() => null)
      const isOfOtherAttempt = open !== null && open.attemptId !== null && open.attemptId !== attemptId
      if (attemptId === current && !isOfOtherAttempt) end(open)
      await host.ackAuthRejection(deliveryId)
      return true
    },
    dispose() {
      isDisposed = true
      end(open)
    },
  }
}

const deviceOf = (credential: DeviceCredentialState, userId: string) =>
  credential.kind === 'present' && credential.userId === userId ? credential.deviceId : null
