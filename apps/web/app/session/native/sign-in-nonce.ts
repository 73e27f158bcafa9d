import type { Stop } from '@zenqo/contracts/time.ts'

const SIGN_IN_NONCE_EVENT = 'zenqo:sign-in-nonce'

/** Ends a sign-in that happened in this window with the nonce that the server gave for it. */
export function handNonceToDesktop(nonce: string): void {
  window.dispatchEvent(new CustomEvent(SIGN_IN_NONCE_EVENT, { detail: { nonce, deliveryId: `sign-in:${nonce}` } }))
}

export function onSignInNonce(listener: (nonce: string, deliveryId: string) => void): Stop {
  const handler = (event: Event) => {
    if (!(event instanceof CustomEvent)) return
    const { nonce, deliveryId } = event.detail as { nonce: string; deliveryId: string }
    listener(nonce, deliveryId)
  }
  window.addEventListener(SIGN_IN_NONCE_EVENT, handler)
  return () => window.removeEventListener(SIGN_IN_NONCE_EVENT, handler)
}
