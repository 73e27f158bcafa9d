import type { ZenqoDesktop } from '@zenqo/contracts/desktop-bridge.ts'
import type { OauthCallbackDelivery } from '@zenqo/contracts/desktop/provider-oauth.ts'
import type { NativeOauthProvider } from '@zenqo/contracts/onboarding/providers.ts'
import type { Stop } from '@zenqo/contracts/time.ts'

/** Reports how sign-ins in the system's browser ended: those that the host has retained, and new ones as they come. */
export function onOauthDelivery(
  providers: readonly NativeOauthProvider[],
  handle: (delivery: OauthCallbackDelivery, bridge: ZenqoDesktop) => Promise<void>,
): Stop {
  const bridge = globalThis.zenqoDesktop
  if (!bridge) return () => {}
  let isLive = true
  // The host retains a result until it is acknowledged, so the next subscriber gets one that failed here.
  const warn = (error: unknown) => console.warn('[connections] a sign-in result could not be taken', error)
  const receive = (delivery: OauthCallbackDelivery) => {
    if (isLive && providers.includes(delivery.provider)) handle(delivery, bridge).catch(warn)
  }
  const unsubscribe = bridge.onMailboxConnected(receive)
  bridge.pullOauthCallbacks(providers).then(deliveries => deliveries.forEach(receive), warn)
  return () => {
    isLive = false
    unsubscribe()
  }
}
