import { EXTENSION_STORE } from './deployment.ts'
import type { ExtensionProvisionGrantMintResponse } from './devices/device-token.ts'

/** The page and the browser extension meet in attributes of the root element and in events on the window. */
export const handshake = Object.freeze({
  /** From this version on the extension speaks the local-tool protocol. */
  HANDSHAKE_VERSION: 5,
  MIN_SUPPORTED_HANDSHAKE_VERSION: 4,
  ZENQO_CHROME_EXTENSION_ID: EXTENSION_STORE.id,

  // Only the extension writes these attributes.
  EXTENSION_DATASET_ATTR: 'data-zenqo-extension',
  EXTENSION_DATASET_KEY: 'zenqoExtension',
  EXTENSION_PRESENT_MARKER: 'installed',
  EXTENSION_AUTHED_DATASET_ATTR: 'data-zenqo-extension-authed',
  EXTENSION_AUTHED_DATASET_KEY: 'zenqoExtensionAuthed',
  EXTENSION_AUTHED_MARKER: 'authed',
  EXTENSION_VERSION_DATASET_ATTR: 'data-zenqo-extension-version',
  EXTENSION_VERSION_DATASET_KEY: 'zenqoExtensionVersion',
  EXTENSION_USER_DATASET_ATTR: 'data-zenqo-extension-user',
  EXTENSION_USER_DATASET_KEY: 'zenqoExtensionUser',
  EXTENSION_DEVICE_DATASET_ATTR: 'data-zenqo-extension-device',
  EXTENSION_DEVICE_DATASET_KEY: 'zenqoExtensionDevice',

  EVENT_EXTENSION_PING: 'zenqo:extension-ping',
  EVENT_EXTENSION_PONG: 'zenqo:extension-pong',
  EVENT_AUTH_PROVISION: 'zenqo:auth-provision',
  EVENT_AUTH_PROVISION_ACK: 'zenqo:auth-provision-ack',
  EVENT_AUTH_REVOKE: 'zenqo:auth-revoke',
  EVENT_CHECK_LINKEDIN_AUTH: 'zenqo:check-linkedin-auth',
  EVENT_LINKEDIN_AUTH_RESULT: 'zenqo:linkedin-auth-result',
  EVENT_SYNC_LINKEDIN: 'zenqo:sync-linkedin',
  EVENT_OPEN_LINKEDIN_SIGNIN: 'zenqo:open-linkedin-signin',
  EVENT_CLOSE_LINKEDIN_SIGNIN: 'zenqo:close-linkedin-signin',
  EVENT_LINKEDIN_SIGNIN_STATE: 'zenqo:linkedin-signin-state',
  EVENT_LINKEDIN_SEND_DM: 'zenqo:linkedin-send-dm',
  EVENT_LINKEDIN_SEND_DM_RESULT: 'zenqo:linkedin-send-dm-result',
  EVENT_FLEET_WAKE: 'zenqo:fleet-wake',
} as const)

/** Each event that the page sends, with its detail. */
export interface PageEvents {
  [handshake.EVENT_EXTENSION_PING]: void
  [handshake.EVENT_AUTH_PROVISION]: ProvisionRequestDetail
  [handshake.EVENT_AUTH_REVOKE]: void
  [handshake.EVENT_CHECK_LINKEDIN_AUTH]: void
  [handshake.EVENT_SYNC_LINKEDIN]: void
  [handshake.EVENT_OPEN_LINKEDIN_SIGNIN]: LinkedInSigninRequestDetail
  [handshake.EVENT_CLOSE_LINKEDIN_SIGNIN]: LinkedInSigninRequestDetail
  [handshake.EVENT_LINKEDIN_SEND_DM]: LinkedInSendDmDetail
  [handshake.EVENT_FLEET_WAKE]: void
}

/** Each event that the extension sends, with the detail that it should have. */
export interface ExtensionEvents {
  [handshake.EVENT_EXTENSION_PONG]: object
  [handshake.EVENT_AUTH_PROVISION_ACK]: ProvisionAckDetail
  [handshake.EVENT_LINKEDIN_AUTH_RESULT]: LinkedInAuthResultDetail
  [handshake.EVENT_LINKEDIN_SIGNIN_STATE]: LinkedInSigninStateDetail
  [handshake.EVENT_LINKEDIN_SEND_DM_RESULT]: LinkedInSendDmResultDetail
}

/** A grant that is sent again keeps its `requestId`. */
export type ProvisionRequestDetail = ExtensionProvisionGrantMintResponse & { requestId: string }

export interface ProvisionAckDetail {
  requestId: string
  success: boolean
  userId: string
  deviceId: string
}

export interface LinkedInAuthResultDetail {
  loggedIn: boolean
  /** The extension can't tell. */
  unavailable?: boolean
}

export interface LinkedInSigninRequestDetail {
  requestId: string
}

export interface LinkedInSigninStateDetail {
  requestId: string
  status: 'opened' | 'ready' | 'closed' | 'unavailable'
}

/** Has at least one of the two recipient fields. */
export interface LinkedInSendDmDetail {
  requestId: string
  recipientEmail?: string
  recipientContactId?: string
  body: string
}

/** After "extension-unresponsive" and "network-error" the message may have gone out, so it is never sent again. */
export type LinkedInSendErrorCode =
  | 'no-extension'
  | 'extension-unresponsive'
  | 'recipient-not-resolvable'
  | 'sender-account-mismatch'
  | 'no-linkedin-session'
  | 'session-expired'
  | 'rate-limited'
  | 'declined'
  | 'malformed-request'
  | 'self-context-unparseable'
  | 'network-error'

export interface LinkedInSendDmResultDetail {
  requestId: string
  ok: boolean
  messageUrn?: string
  errorCode?: LinkedInSendErrorCode
  message?: string
}
