/*
 * Answers the app page's sign-in and provider channels with constant values that mean nothing is
 * under way: no attempt, no rejection, no nonce, no callbacks. Each acknowledgement gets false,
 * since there was nothing to pull.
 */
import { CH } from '@zenqo/contracts/desktop/channels.ts'
import { err } from '@zenqo/contracts/result.ts'
import type { HostMessages } from '../../../../platform/desktop-shell.ts'
import { answerAppPage } from '../../channels/app-page.ts'

// Where signing in and connecting providers in the system's browser goes. Without it no browser opens.

export function registerSignInIpc(messages: HostMessages): void {
  answerAppPage(messages, CH.AUTH_OPEN_LOGIN, () => null)
  answerAppPage(messages, CH.AUTH_ATTEMPT_CURRENT, () => 'none')
  answerAppPage(messages, CH.AUTH_REJECTION_PULL, () => null)
  answerAppPage(messages, CH.AUTH_REJECTION_ACK, () => false)
  answerAppPage(messages, CH.AUTH_NONCE_PULL, () => null)
  answerAppPage(messages, CH.AUTH_NONCE_ACK, () => false)
  answerAppPage(messages, CH.OAUTH_CALLBACK_PULL, () => [])
  answerAppPage(messages, CH.OAUTH_CALLBACK_ACK, () => false)
}

export function registerProviderConnectIpc(messages: HostMessages): void {
  // An app page sees 'ticket-unavailable' here, while any other sender gets 'forbidden-origin'
  // from the refusals, so the two cases stay distinguishable.
  answerAppPage(messages, CH.MAILBOX_CONNECT, () => err({ kind: 'ticket-unavailable' }))
  answerAppPage(messages, CH.CONTEXT_CONNECT, () => err({ kind: 'ticket-unavailable' }))
}
