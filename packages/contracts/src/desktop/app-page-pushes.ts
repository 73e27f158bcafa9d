import type { DesktopWhatsAppState } from '../whatsapp/session-state.ts'
import type { ApiStreamEvent } from './api-proxy.ts'
import type { CH } from './channels.ts'
import type { DaemonStatusSnapshot } from './daemon-status.ts'
import type { OauthCallbackDelivery } from './provider-oauth.ts'
import type { AuthRejectionDelivery, SessionNonceDelivery } from './sign-in.ts'
import type { DesktopUpdateState } from './update-state.ts'

/** What the page's window gets as the computer goes to sleep. Timers rest until it wakes. */
export const SUSPEND_EVENT = 'zenqo:suspend'

/** The host's pushes to the app page, by channel. */
export interface AppPagePushes {
  [CH.AUTH_SET_SESSION]: SessionNonceDelivery
  [CH.AUTH_REJECTED]: AuthRejectionDelivery
  [CH.REPROVISION_NEEDED]: undefined
  [CH.API_STREAM_EVENT]: ApiStreamEvent
  [CH.MAILBOX_CONNECTED]: OauthCallbackDelivery
  [CH.STATUS_CHANGED]: DaemonStatusSnapshot
  [CH.UPDATE_CHANGED]: DesktopUpdateState
  /** The computer goes to sleep. */
  [CH.SUSPENDED]: undefined
  /** Whether the window is in full screen. */
  [CH.WINDOW_FULL_SCREEN]: boolean
  [CH.WINDOW_ACTION_AVAILABLE]: undefined
  [CH.WHATSAPP_STATE_CHANGED]: DesktopWhatsAppState
}
