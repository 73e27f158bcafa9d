import type { ApiStreamEvent } from '@zenqo/contracts/desktop/api-proxy.ts'
import type { AppPageAnswers } from '@zenqo/contracts/desktop/app-page-answers.ts'
import { type AppPagePushes, SUSPEND_EVENT } from '@zenqo/contracts/desktop/app-page-pushes.ts'
import { ACCOUNT_EXPORT_CANCEL, ACCOUNT_EXPORT_START, CH } from '@zenqo/contracts/desktop/channels.ts'
import type { ZenqoDesktop } from '@zenqo/contracts/desktop-bridge.ts'
import type { Stop } from '@zenqo/contracts/time.ts'

// Runs before the app page's own scripts and gives it the host as `zenqoDesktop`. The host checks what the page sends.

const FULL_SCREEN_CLASS = 'zenqo-desktop-fullscreen'

const ask = <Channel extends keyof AppPageAnswers>(channel: Channel, ...values: unknown[]) =>
  shellMessages.invoke(channel, ...values) as Promise<AppPageAnswers[Channel]>

const subscribe = <Channel extends keyof AppPagePushes>(
  channel: Channel,
  listener: (value: AppPagePushes[Channel]) => void,
) => shellMessages.on(channel, value => listener(value as AppPagePushes[Channel]))

/** Detaches the listener of each event stream that is open. */
const streams = new Map<string, Stop>()

/** Listens before it asks, so that no piece is missed. */
const apiStreamStart: ZenqoDesktop['apiStreamStart'] = async (id, request, onEvent) => {
  const stop = subscribe(CH.API_STREAM_EVENT, (event: ApiStreamEvent) => {
    if (event.id !== id) return
    if (event.type !== 'chunk') detach()
    onEvent(event)
  })
  const detach = () => {
    stop()
    if (streams.get(id) === detach) streams.delete(id)
  }
  streams.set(id, detach)

  let isStreaming = false
  try {
    const start = await ask(CH.API_STREAM_START, id, request)
    isStreaming = start.kind === 'stream'
    return start
  } finally {
    if (!isStreaming) detach()
  }
}

const zenqoDesktop: ZenqoDesktop = {
  getAppInfo: () => ask(CH.APP_INFO),

  openLogin: provider => ask(CH.AUTH_OPEN_LOGIN, provider),
  getAuthAttemptId: () => ask(CH.AUTH_ATTEMPT_CURRENT),
  onSetSession: listener => subscribe(CH.AUTH_SET_SESSION, ({ nonce, deliveryId }) => listener(nonce, deliveryId)),
  pullAuthNonce: () => ask(CH.AUTH_NONCE_PULL),
  ackAuthNonce: deliveryId => ask(CH.AUTH_NONCE_ACK, deliveryId),
  onAuthRejected: listener =>
    subscribe(CH.AUTH_REJECTED, ({ reason, deliveryId, attemptId }) => listener(reason, deliveryId, attemptId)),
  pullAuthRejection: () => ask(CH.AUTH_REJECTION_PULL),
  ackAuthRejection: deliveryId => ask(CH.AUTH_REJECTION_ACK, deliveryId),

  provisionDeviceToken: bundle => ask(CH.AUTH_MINT_PROVISION, bundle),
  getDeviceCredentialState: () => ask(CH.AUTH_CREDENTIAL_STATE),
  getSavedDeviceId: () => ask(CH.AUTH_SAVED_DEVICE_ID),
  revokeDeviceToken: expectedUserId => ask(CH.AUTH_REVOKE, expectedUserId),
  onReprovisionNeeded: listener => subscribe(CH.REPROVISION_NEEDED, () => listener()),

  readAuthSession: () => ask(CH.AUTH_SESSION_READ),
  keepAuthSession: session => ask(CH.AUTH_SESSION_KEEP, session),
  forgetAuthSession: () => ask(CH.AUTH_SESSION_FORGET),
  clearDatabases: () => ask(CH.DATABASES_CLEAR),
  clearLocalStorage: () => ask(CH.LOCAL_STORAGE_CLEAR),

  apiRequest: request => ask(CH.API_REQUEST, request),
  apiStreamStart,
  apiStreamAbort(id) {
    streams.get(id)?.()
    shellMessages.send(CH.API_STREAM_ABORT, id)
  },
  startAccountExport: request => ask(ACCOUNT_EXPORT_START, request),
  cancelAccountExport: requestId => ask(ACCOUNT_EXPORT_CANCEL, requestId),

  connectLinkedIn: () => ask(CH.LINKEDIN_CONNECT),
  disconnectLinkedIn: () => ask(CH.LINKEDIN_DISCONNECT),
  connectMailbox: provider => ask(CH.MAILBOX_CONNECT, provider),
  connectContext: target => ask(CH.CONTEXT_CONNECT, target),
  onMailboxConnected: listener => subscribe(CH.MAILBOX_CONNECTED, listener),
  pullOauthCallbacks: providers => ask(CH.OAUTH_CALLBACK_PULL, providers),
  ackOauthCallback: deliveryId => ask(CH.OAUTH_CALLBACK_ACK, deliveryId),
  publishConnectionsAttention: attention => ask(CH.CONNECTIONS_ATTENTION, attention),

  whatsappGetState: () => ask(CH.WHATSAPP_STATE),
  whatsappConnect: () => ask(CH.WHATSAPP_CONNECT),
  whatsappDisconnect: () => ask(CH.WHATSAPP_DISCONNECT),
  whatsappRequestPairingCode: phone => ask(CH.WHATSAPP_PAIRING_CODE, phone),
  onWhatsAppState: listener => subscribe(CH.WHATSAPP_STATE_CHANGED, listener),

  getDesktopStatus: () => ask(CH.STATUS),
  onDesktopStatus: listener => subscribe(CH.STATUS_CHANGED, listener),
  kickFleet: () => shellMessages.send(CH.FLEET_WAKE),

  getLocalToolHostIdentity: () => ask(CH.LOCAL_TOOL_IDENTITY),
  executeLocalTool: handle => ask(CH.LOCAL_TOOL_EXECUTE, handle),
  recoverLocalToolFailure: failure => ask(CH.LOCAL_TOOL_RECOVER, failure),
  recoverPendingLocalTools: missionId => ask(CH.LOCAL_TOOL_RECOVER_PENDING, missionId),
  verifyLocalToolProviderBinding: proof => ask(CH.LOCAL_TOOL_VERIFY_PROVIDER_BINDING, proof),
  continueLocalTool: pointer => ask(CH.LOCAL_TOOL_CONTINUE, pointer),

  getUpdateStatus: () => ask(CH.UPDATE_STATUS),
  onUpdateStatus: listener => subscribe(CH.UPDATE_CHANGED, listener),
  checkForUpdates: () => ask(CH.UPDATE_CHECK),
  installUpdate: () => ask(CH.UPDATE_INSTALL),

  saveFile: request => ask(CH.SAVE_FILE, request),
  takeWindowAction: () => ask(CH.WINDOW_ACTION_PULL),
  onWindowAction: listener => subscribe(CH.WINDOW_ACTION_AVAILABLE, () => listener()),
}

shellMessages.expose('zenqoDesktop', { ...zenqoDesktop })
subscribe(CH.WINDOW_FULL_SCREEN, isFullScreen =>
  document.documentElement.classList.toggle(FULL_SCREEN_CLASS, isFullScreen),
)
subscribe(CH.SUSPENDED, () => window.dispatchEvent(new Event(SUSPEND_EVENT)))
