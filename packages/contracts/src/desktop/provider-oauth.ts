import type { NativeOauthProvider } from '../onboarding/providers.ts'
import type { Result } from '../result.ts'

/** How a provider's connection in the system's browser has ended. */
export type OauthCallbackDelivery = {
  kind: 'oauth'
  provider: NativeOauthProvider
  attemptId: string
  deliveryId: string
} & ({ ok: true } | { ok: false; error: string })

export type ProviderOauthOpenResult = Result<
  { opened: true; attemptId: string },
  { kind: 'forbidden-origin' | 'ticket-unavailable' | 'browser-unavailable' }
>
