import { handshake } from '@zenqo/contracts/extension-handshake.ts'
import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import { sleep, type Time } from '@zenqo/contracts/time.ts'
import { sendToExtension } from '../events.ts'
import {
  awaitExtensionAuthedFor,
  awaitExtensionPresent,
  isExtensionPresentNow,
  PRESENCE_GRACE_MS,
  readExtensionState,
  readyForUser,
} from '../presence.ts'
import {
  dispatchProvisionAndAwaitAck,
  isExactLocalhostDevelopment,
  mintExtensionGrant,
  type MintedGrant,
  type ProvisionFailure,
} from './grant.ts'

const AUTH_STATE_SETTLE_MS = 250
const PROVISION_ACK_TIMEOUT_MS = 12_000
const LOCALHOST_PROVISION_ACK_TIMEOUT_MS = 27_000
const PROVISION_MAX_ATTEMPTS = 3
const PROVISION_RETRY_BASE_MS = 200
const PROVISION_RETRY_MAX_MS = 800

type Outcome = { kind: 'absent' | 'outdated' } | { kind: 'ready'; deviceId: string }
export type ExtensionProvisionResult = Result<Outcome, ProvisionFailure>

const defaultOptions = () => ({
  presenceGraceMs: PRESENCE_GRACE_MS,
  /** How long the extension may take to show a session that it already has. */
  authedWaitMs: AUTH_STATE_SETTLE_MS,
  maxAttempts: PROVISION_MAX_ATTEMPTS,
  retryBaseMs: PROVISION_RETRY_BASE_MS,
  retryMaxMs: PROVISION_RETRY_MAX_MS,
  ackTimeoutMs: isExactLocalhostDevelopment() ? LOCALHOST_PROVISION_ACK_TIMEOUT_MS : PROVISION_ACK_TIMEOUT_MS,
})
type ProvisionOptions = Partial<ReturnType<typeof defaultOptions>>

/** Gives the browser extension a session of its own through a one-time grant. Runs never overlap and never reject. */
export function createProvisioner(time: Time) {
  /** The grant whose acknowledgement is still outstanding. */
  let mintCache: { userId: string; deviceId: string | null; grant: MintedGrant } | null = null
  /** The run queued last. Nobody joins a forced one, so it has no `userId`. */
  let active: { userId: string | null; promise: Promise<ExtensionProvisionResult> } | null = null

  async function run(userId: string, overrides: ProvisionOptions, force: boolean): Promise<ExtensionProvisionResult> {
    if (!globalThis.document) return err({ code: 'unavailable', retryable: false })
    const options = { ...defaultOptions(), ...overrides }
    /** Null while the extension has yet to be provisioned. */
    const currentOutcome = (): Outcome | null => {
      const state = readExtensionState()
      if (state.outdated) return { kind: 'outdated' }
      const deviceId = force ? null : readyForUser(state, userId)
      return deviceId ? { kind: 'ready', deviceId } : null
    }
    if (!(await awaitExtensionPresent(options.presenceGraceMs))) return ok({ kind: 'absent' })
    if (!currentOutcome()) await awaitExtensionAuthedFor(userId, options.authedWaitMs, time)

    for (let attempt = 1; ; attempt++) {
      const outcome = currentOutcome()
      if (outcome) return ok(outcome)
      const isLast = attempt >= options.maxAttempts
      const delayMs = isLast ? 0 : Math.min(options.retryBaseMs * 2 ** (attempt - 1), options.retryMaxMs)
      const result = await provisionOnce(userId, options.ackTimeoutMs, options.ackTimeoutMs + delayMs)
      if (result.ok) return ok({ kind: 'ready', deviceId: result.data })
      if (isLast || !result.error.retryable) return result
      await sleep(time, delayMs)
    }
  }

  /** Reuses the cached grant if it stays valid for `budgetMs`. */
  async function provisionOnce(userId: string, ackTimeoutMs: number, budgetMs: number) {
    const deviceId = readExtensionState().announcedDeviceId
    if (
      mintCache?.userId !== userId ||
      mintCache.deviceId !== deviceId ||
      Date.parse(mintCache.grant.expiresAt) <= time.now() + budgetMs
    ) {
      mintCache = null
      const minted = await mintExtensionGrant(deviceId)
      if (!minted.ok) return minted
      mintCache = { userId, deviceId, grant: minted.data }
    }
    const result = await dispatchProvisionAndAwaitAck(mintCache.grant, userId, ackTimeoutMs, time)
    // A grant works once: only one that got no answer may be sent again.
    if (result.ok || result.error.code !== 'ack_timeout') mintCache = null
    return result
  }

  function enqueue(userId: string, options: ProvisionOptions, force: boolean) {
    const promise: Promise<ExtensionProvisionResult> = Promise.resolve(active?.promise)
      .then(() => run(userId, options, force))
      .catch(() => err<ProvisionFailure>({ code: 'unavailable', retryable: true }))
      .finally(() => {
        if (active?.promise === promise) active = null
      })
    active = { userId: force ? null : userId, promise }
    return promise
  }

  return {
    provisionExtensionSession: (userId: string, options: ProvisionOptions = {}) =>
      active?.userId === userId ? active.promise : enqueue(userId, options, false),

    /** Provisions once more even if the extension looks ready, since a LinkedIn disconnect revokes its session. */
    async provisionExtensionForOnboarding(userId: string): Promise<boolean> {
      if (!isExtensionPresentNow()) return false
      const result = await enqueue(userId, { presenceGraceMs: 0, authedWaitMs: 0, maxAttempts: 1 }, true)
      return result.ok && result.data.kind === 'ready'
    },

    revokeExtensionSession(): void {
      mintCache = null
      if (globalThis.window) sendToExtension(handshake.EVENT_AUTH_REVOKE)
    },
  }
}
