/*
 * Ties each request channel of the app page to the type of its answer, so that code which knows
 * the channel can look up what comes back. It describes what the promises of `ZenqoDesktop`
 * resolve to; what the host sends unasked is typed in `AppPagePushes`. The channel names are
 * imported as types and serve as computed keys, which TypeScript takes only while each constant
 * has a literal or unique symbol type. Nothing of this exists at run time, so no answer is checked
 * against it.
 */
import type {
  LocalToolBindingVerification,
  LocalToolContinuationResponse,
  LocalToolExecuteResult,
  LocalToolHostIdentity,
  LocalToolRecoverPendingResult,
} from '../local-tools/host-answers.ts'
import type { DesktopWhatsAppState, PairingCodeResult } from '../whatsapp/session-state.ts'
import type { AccountExportResult } from './account-export.ts'
import type { ApiProxyResponse, ApiStreamStart } from './api-proxy.ts'
import type { AppInfo } from './app-info.ts'
import type { ACCOUNT_EXPORT_CANCEL, ACCOUNT_EXPORT_START, CH } from './channels.ts'
import type { DaemonStatusSnapshot } from './daemon-status.ts'
import type { DeviceCredentialState, ProvisionResult } from './device-credential.ts'
import type { LinkedInConnectResult } from './linkedin-connect.ts'
import type { OauthCallbackDelivery, ProviderOauthOpenResult } from './provider-oauth.ts'
import type { SaveFileResult } from './save-file.ts'
import type { AuthRejectionDelivery, SessionNonceDelivery } from './sign-in.ts'
import type { DesktopUpdateState } from './update-state.ts'
import type { WindowAction } from './window-action.ts'

/** What the host returns for the app page's requests, by channel. */
export interface AppPageAnswers {
  [CH.APP_INFO]: AppInfo | null
  /** Id of the login attempt. */
  [CH.AUTH_OPEN_LOGIN]: string | null
  [CH.AUTH_ATTEMPT_CURRENT]: string | null
  /**
   * A refusal is an answer too, `ok: false` with its text, so a resolved promise alone does not
   * mean success.
   */
  [CH.AUTH_MINT_PROVISION]: ProvisionResult
  [CH.AUTH_CREDENTIAL_STATE]: DeviceCredentialState
  [CH.AUTH_SAVED_DEVICE_ID]: string | null
  [CH.AUTH_REVOKE]: { ok: boolean }
  [CH.AUTH_SESSION_READ]: string | null
  [CH.AUTH_SESSION_KEEP]: boolean
  [CH.AUTH_SESSION_FORGET]: boolean
  [CH.DATABASES_CLEAR]: boolean
  [CH.LOCAL_STORAGE_CLEAR]: boolean
  [CH.AUTH_REJECTION_PULL]: AuthRejectionDelivery | null
  [CH.AUTH_REJECTION_ACK]: boolean
  [CH.AUTH_NONCE_PULL]: SessionNonceDelivery | null
  [CH.AUTH_NONCE_ACK]: boolean
  [CH.API_REQUEST]: ApiProxyResponse
  /**
   * "buffered" holds the whole response. "stream" holds only the head, and the body follows as
   * pushes on `CH.API_STREAM_EVENT`.
   */
  [CH.API_STREAM_START]: ApiStreamStart
  [CH.LINKEDIN_CONNECT]: LinkedInConnectResult
  [CH.LINKEDIN_DISCONNECT]: boolean
  [CH.MAILBOX_CONNECT]: ProviderOauthOpenResult
  /**
   * A list, where the sign-in pulls give one record or null, because one pull can ask for several
   * providers.
   */
  [CH.OAUTH_CALLBACK_PULL]: OauthCallbackDelivery[]
  [CH.OAUTH_CALLBACK_ACK]: boolean
  [CH.CONTEXT_CONNECT]: ProviderOauthOpenResult
  [CH.STATUS]: DaemonStatusSnapshot | null
  [CH.UPDATE_STATUS]: DesktopUpdateState | null
  [CH.UPDATE_CHECK]: boolean
  [CH.UPDATE_INSTALL]: boolean
  [CH.WINDOW_ACTION_PULL]: WindowAction | null
  [CH.CONNECTIONS_ATTENTION]: boolean
  [CH.LOCAL_TOOL_EXECUTE]: LocalToolExecuteResult
  [CH.LOCAL_TOOL_IDENTITY]: LocalToolHostIdentity | null
  [CH.LOCAL_TOOL_RECOVER]: LocalToolExecuteResult
  [CH.LOCAL_TOOL_RECOVER_PENDING]: LocalToolRecoverPendingResult
  [CH.LOCAL_TOOL_VERIFY_PROVIDER_BINDING]: LocalToolBindingVerification
  [CH.LOCAL_TOOL_CONTINUE]: LocalToolContinuationResponse
  [CH.WHATSAPP_STATE]: DesktopWhatsAppState
  [CH.WHATSAPP_CONNECT]: DesktopWhatsAppState
  [CH.WHATSAPP_DISCONNECT]: DesktopWhatsAppState
  [CH.WHATSAPP_PAIRING_CODE]: PairingCodeResult
  [CH.SAVE_FILE]: SaveFileResult
  [ACCOUNT_EXPORT_START]: AccountExportResult
  /**
   * Tells nothing about the export. How that ended is in the answer to `ACCOUNT_EXPORT_START`,
   * which has a "cancelled" kind.
   */
  [ACCOUNT_EXPORT_CANCEL]: void
}
