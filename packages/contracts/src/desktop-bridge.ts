import type { AccountExportRequest, AccountExportResult } from './desktop/account-export.ts'
import type { ApiProxyRequest, ApiProxyResponse, ApiStreamEvent, ApiStreamStart } from './desktop/api-proxy.ts'
import type { AppInfo } from './desktop/app-info.ts'
import type { DesktopAttention } from './desktop/connections-attention.ts'
import type { DaemonStatusSnapshot } from './desktop/daemon-status.ts'
import type { DeviceCredentialState, ProvisionBundle, ProvisionResult } from './desktop/device-credential.ts'
import type { LinkedInConnectResult } from './desktop/linkedin-connect.ts'
import type { OauthCallbackDelivery, ProviderOauthOpenResult } from './desktop/provider-oauth.ts'
import type { SaveFileRequest, SaveFileResult } from './desktop/save-file.ts'
import type {
  AuthRejectionDelivery,
  AuthRejectionReason,
  LoginProvider,
  SessionNonceDelivery,
} from './desktop/sign-in.ts'
import type { DesktopUpdateState } from './desktop/update-state.ts'
import type { WindowAction } from './desktop/window-action.ts'
import type {
  LocalToolBindingVerification,
  LocalToolContinuationResponse,
  LocalToolExecuteResult,
  LocalToolHostIdentity,
  LocalToolRecoverPendingResult,
} from './local-tools/host-answers.ts'
import type {
  ContinueLocalToolChat,
  LocalToolHostFailure,
  LocalToolProviderBindingProof,
  LocalToolRequestHandle,
} from './local-tools/records.ts'
import type { McpConnectionRequest } from './onboarding/mcp-connection.ts'
import type { NativeOauthProvider, OnboardingContextProvider, OnboardingMailProvider } from './onboarding/providers.ts'
import type { Stop } from './time.ts'
import type { DesktopWhatsAppState, PairingCodeResult } from './whatsapp/session-state.ts'

/**
 * The app page's only door to the host: the global `zenqoDesktop`. A page that doesn't find it runs outside the
 * desktop application. A promise rejects when the host fails, or has not come so far in its start.
 */
export interface ZenqoDesktop {
  getAppInfo(): Promise<AppInfo | null>

  // Sign-in
  /** Opens the system's browser and returns the id of the login attempt; null when no browser opens. */
  openLogin(provider: LoginProvider): Promise<string | null>
  /** "none" before the first attempt. */
  getAuthAttemptId(): Promise<string | null>
  onSetSession(listener: (nonce: string, deliveryId: string) => void): Stop
  pullAuthNonce(): Promise<SessionNonceDelivery | null>
  ackAuthNonce(deliveryId: string): Promise<boolean>
  onAuthRejected(listener: (reason: AuthRejectionReason, deliveryId: string, attemptId: string) => void): Stop
  pullAuthRejection(): Promise<AuthRejectionDelivery | null>
  ackAuthRejection(deliveryId: string): Promise<boolean>

  // Device credential
  provisionDeviceToken(bundle: ProvisionBundle): Promise<ProvisionResult>
  getDeviceCredentialState(): Promise<DeviceCredentialState>
  /** The device id to sign in with again; null on a computer that never had one. */
  getSavedDeviceId(): Promise<string | null>
  /** Refused while another user's credential is stored. */
  revokeDeviceToken(expectedUserId: string): Promise<{ ok: boolean }>
  onReprovisionNeeded(listener: () => void): Stop

  // The session's tokens, which are in no storage of the page
  /** Null when none is kept. It rejects when the host can't tell. */
  readAuthSession(): Promise<string | null>
  /** Resolves once it would survive a restart. False when it is no such text. */
  keepAuthSession(session: string): Promise<boolean>
  forgetAuthSession(): Promise<boolean>
  /** Deletes every IndexedDB database of the page, and what deleted ones have left on the disk. */
  clearDatabases(): Promise<boolean>
  /** Does the same with the page's local and session storage. */
  clearLocalStorage(): Promise<boolean>

  // Calls to the product server
  apiRequest(request: ApiProxyRequest): Promise<ApiProxyResponse>
  /** `onEvent` gets the pieces of an event stream; any other response comes whole, as the result. */
  apiStreamStart(
    id: string,
    request: ApiProxyRequest,
    onEvent: (event: ApiStreamEvent) => void,
  ): Promise<ApiStreamStart>
  /** Also ends a read that has this id. */
  apiStreamAbort(id: string): void
  startAccountExport(request: AccountExportRequest): Promise<AccountExportResult>
  cancelAccountExport(requestId: string): Promise<void>

  // Connections
  /** Resolves once the user has signed in to LinkedIn, or has given up. */
  connectLinkedIn(): Promise<LinkedInConnectResult>
  disconnectLinkedIn(): Promise<boolean>
  connectMailbox(provider: OnboardingMailProvider): Promise<ProviderOauthOpenResult>
  connectContext(target: OnboardingContextProvider | McpConnectionRequest): Promise<ProviderOauthOpenResult>
  /** Every provider's result, not only a mailbox's. */
  onMailboxConnected(listener: (callback: OauthCallbackDelivery) => void): Stop
  pullOauthCallbacks(providers: readonly NativeOauthProvider[]): Promise<OauthCallbackDelivery[]>
  ackOauthCallback(deliveryId: string): Promise<boolean>
  publishConnectionsAttention(attention: DesktopAttention): Promise<boolean>

  // WhatsApp
  whatsappGetState(): Promise<DesktopWhatsAppState>
  whatsappConnect(): Promise<DesktopWhatsAppState>
  whatsappDisconnect(): Promise<DesktopWhatsAppState>
  /** `phone` in E.164 form, with its plus sign. */
  whatsappRequestPairingCode(phone: string): Promise<PairingCodeResult>
  onWhatsAppState(listener: (state: DesktopWhatsAppState) => void): Stop

  // The host's background work
  getDesktopStatus(): Promise<DaemonStatusSnapshot | null>
  onDesktopStatus(listener: (status: DaemonStatusSnapshot) => void): Stop
  /** Asks the host to look for the server's work now. */
  kickFleet(): void

  // Local tools
  getLocalToolHostIdentity(): Promise<LocalToolHostIdentity | null>
  executeLocalTool(handle: LocalToolRequestHandle): Promise<LocalToolExecuteResult>
  recoverLocalToolFailure(failure: LocalToolHostFailure): Promise<LocalToolExecuteResult>
  recoverPendingLocalTools(missionId: string): Promise<LocalToolRecoverPendingResult>
  verifyLocalToolProviderBinding(proof: LocalToolProviderBindingProof): Promise<LocalToolBindingVerification>
  continueLocalTool(pointer: ContinueLocalToolChat): Promise<LocalToolContinuationResponse>

  // Updates
  getUpdateStatus(): Promise<DesktopUpdateState | null>
  onUpdateStatus(listener: (state: DesktopUpdateState) => void): Stop
  checkForUpdates(): Promise<boolean>
  installUpdate(): Promise<boolean>

  // The window
  /** Asks the user where to save the bytes, and writes them there. */
  saveFile(request: SaveFileRequest): Promise<SaveFileResult>
  /** Why the window was brought forward; each reason is answered once. */
  takeWindowAction(): Promise<WindowAction | null>
  onWindowAction(listener: () => void): Stop
}

declare global {
  var zenqoDesktop: ZenqoDesktop | undefined
}
