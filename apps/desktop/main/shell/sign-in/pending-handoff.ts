import type { OauthCallbackDelivery } from '@zenqo/contracts/desktop/provider-oauth.ts'
import type { AuthRejectionDelivery, SessionNonceDelivery } from '@zenqo/contracts/desktop/sign-in.ts'
import { NATIVE_OAUTH_PROVIDERS, type NativeOauthProvider } from '@zenqo/contracts/onboarding/providers.ts'

const REJECTION_TTL_MS = 10 * 60_000
const SESSION_NONCE_TTL_MS = 2 * 60_000
const OAUTH_CALLBACK_TTL_MS = 10 * 60_000
/** Most results of provider connections that wait at once: one a provider. */
const OAUTH_CALLBACK_CAPACITY = NATIVE_OAUTH_PROVIDERS.length

/** Before it has a delivery id. */
export type Arrival<Delivery> = Delivery extends unknown ? Omit<Delivery, 'deliveryId'> : never

/**
 * What came from the system's browser for the app page. It is held until the page acknowledges that very delivery, or
 * its time is over, so that a page that opens or reloads in between still gets it.
 */
export interface PendingHandoff {
  refusal: HeldItem<AuthRejectionDelivery>
  nonce: HeldItem<SessionNonceDelivery>
  oauth: HeldCallbacks
}

/** The last of its kind: a newer one replaces it. */
export interface HeldItem<Delivery extends { deliveryId: string }> {
  retain(arrival: Arrival<Delivery>, now: number): Delivery
  peek(now: number): Delivery | null
  /** False when another delivery is held by now. */
  ack(deliveryId: string): boolean
}

export interface HeldCallbacks {
  /** Null when too many wait already. */
  retain(arrival: Arrival<OauthCallbackDelivery>, now: number): OauthCallbackDelivery | null
  peek(providers: readonly NativeOauthProvider[], now: number): OauthCallbackDelivery[]
  ack(deliveryId: string): OauthCallbackDelivery | null
  clear(): void
}

export const createPendingHandoff = (): PendingHandoff => ({
  refusal: createHeldItem(REJECTION_TTL_MS),
  nonce: createHeldItem(SESSION_NONCE_TTL_MS),
  oauth: createHeldCallbacks(),
})

function createHeldItem<Delivery extends { deliveryId: string }>(ttlMs: number): HeldItem<Delivery> {
  let held: { delivery: Delivery; expiresAt: number } | null = null
  return {
    retain(arrival, now) {
      const delivery = { ...arrival, deliveryId: crypto.randomUUID() } as unknown as Delivery
      held = { delivery, expiresAt: now + ttlMs }
      return delivery
    },
    peek(now) {
      if (held && now > held.expiresAt) held = null
      return held?.delivery ?? null
    },
    ack(deliveryId) {
      if (held?.delivery.deliveryId !== deliveryId) return false
      held = null
      return true
    },
  }
}

function createHeldCallbacks(): HeldCallbacks {
  /** By delivery id, oldest first. */
  const held = new Map<string, { delivery: OauthCallbackDelivery; expiresAt: number }>()
  const dropExpired = (now: number) => {
    for (const [id, { expiresAt }] of held) if (now > expiresAt) held.delete(id)
  }
  return {
    retain(arrival, now) {
      dropExpired(now)
      if (held.size >= OAUTH_CALLBACK_CAPACITY) return null
      const delivery: OauthCallbackDelivery = { ...arrival, deliveryId: crypto.randomUUID() }
      held.set(delivery.deliveryId, { delivery, expiresAt: now + OAUTH_CALLBACK_TTL_MS })
      return delivery
    },
    peek(providers, now) {
      dropExpired(now)
      return [...held.values()].map(({ delivery }) => delivery).filter(({ provider }) => providers.includes(provider))
    },
    ack(deliveryId) {
      const delivery = held.get(deliveryId)?.delivery ?? null
      held.delete(deliveryId)
      return delivery
    },
    clear: () => held.clear(),
  }
}
