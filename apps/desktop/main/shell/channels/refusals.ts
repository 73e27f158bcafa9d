/*
 * Holds the answer that `answerAppPage` returns when a request comes from a page other than the
 * app's own. The table is looked up by channel, and the real handler is not run. Its mapped type
 * demands an entry for each channel in `AppPageAnswers`, with a value of that channel's own answer
 * type, so a channel added there without a refusal here does not compile. A refused caller
 * therefore gets a normal value, not a thrown error.
 */
import { ACCOUNT_EXPORT_CANCEL, ACCOUNT_EXPORT_START, CH } from '@zenqo/contracts/desktop/channels.ts'
import type { AppPageAnswers } from '@zenqo/contracts/desktop/app-page-answers.ts'
import type { DesktopWhatsAppState } from '@zenqo/contracts/whatsapp/session-state.ts'
import { err } from '@zenqo/contracts/result.ts'
import { refuse } from '../api-proxy/responses.ts'
import { INVALID_HANDLE } from '../../local-tools/executor/results.ts'

/**
 * Built once when the module loads and used for both API channels. A plain request gets it
 * directly; a stream start gets it wrapped as 'buffered', so the refusal arrives as a complete
 * result and no stream is opened.
 */
const FORBIDDEN_RESPONSE = refuse(403, 'forbidden')
/**
 * Shared by the state, connect and disconnect channels. It looks unpaired and carries no phone
 * identity or QR code; only `error` tells it from the state of a phone that is really unpaired.
 */
const FORBIDDEN_STATE: DesktopWhatsAppState = {
  state: 'unpaired',
  qrDataUrl: null,
  meJid: null,
  lastConnectedAt: null,
  pendingBatches: 0,
  error: 'forbidden_origin',
}

/** What a sender other than the app page gets: an ordinary negative answer of the channel. */
export const REFUSALS: { readonly [Channel in keyof AppPageAnswers]: AppPageAnswers[Channel] } = {
  [CH.APP_INFO]: null,
  [CH.AUTH_OPEN_LOGIN]: null,
  [CH.AUTH_ATTEMPT_CURRENT]: null,
  [CH.AUTH_MINT_PROVISION]: { ok: false, error: 'forbidden-origin' },
  [CH.AUTH_CREDENTIAL_STATE]: { kind: 'unavailable' },
  [CH.AUTH_SAVED_DEVICE_ID]: null,
  [CH.AUTH_REVOKE]: { ok: false },
  [CH.AUTH_SESSION_READ]: null,
  [CH.AUTH_SESSION_KEEP]: false,
  [CH.AUTH_SESSION_FORGET]: false,
  [CH.DATABASES_CLEAR]: false,
  [CH.LOCAL_STORAGE_CLEAR]: false,
  [CH.AUTH_REJECTION_PULL]: null,
  [CH.AUTH_REJECTION_ACK]: false,
  [CH.AUTH_NONCE_PULL]: null,
  [CH.AUTH_NONCE_ACK]: false,
  [CH.API_REQUEST]: FORBIDDEN_RESPONSE,
  [CH.API_STREAM_START]: { kind: 'buffered', result: FORBIDDEN_RESPONSE },
  [CH.LINKEDIN_CONNECT]: err({ kind: 'forbidden-origin' }),
  [CH.LINKEDIN_DISCONNECT]: false,
  [CH.MAILBOX_CONNECT]: err({ kind: 'forbidden-origin' }),
  [CH.OAUTH_CALLBACK_PULL]: [],
  [CH.OAUTH_CALLBACK_ACK]: false,
  [CH.CONTEXT_CONNECT]: err({ kind: 'forbidden-origin' }),
  [CH.STATUS]: null,
  [CH.UPDATE_STATUS]: null,
  [CH.UPDATE_CHECK]: false,
  [CH.UPDATE_INSTALL]: false,
  [CH.WINDOW_ACTION_PULL]: null,
  [CH.CONNECTIONS_ATTENTION]: false,
  [CH.LOCAL_TOOL_EXECUTE]: INVALID_HANDLE,
  [CH.LOCAL_TOOL_IDENTITY]: null,
  [CH.LOCAL_TOOL_RECOVER]: INVALID_HANDLE,
  [CH.LOCAL_TOOL_RECOVER_PENDING]: { ok: false, code: 'binding_mismatch', continuations: [], unresolvedCount: 0 },
  [CH.LOCAL_TOOL_VERIFY_PROVIDER_BINDING]: { ok: false, current: false, code: 'invalid_proof' },
  [CH.LOCAL_TOOL_CONTINUE]: { status: 403, body: JSON.stringify({ error: 'forbidden' }), conversationId: null },
  [CH.WHATSAPP_STATE]: FORBIDDEN_STATE,
  [CH.WHATSAPP_CONNECT]: FORBIDDEN_STATE,
  [CH.WHATSAPP_DISCONNECT]: FORBIDDEN_STATE,
  [CH.WHATSAPP_PAIRING_CODE]: { ok: false, error: 'forbidden_origin' },
  [CH.SAVE_FILE]: 'failed',
  [ACCOUNT_EXPORT_START]: { kind: 'failed', message: 'This export request is unavailable.' },
  [ACCOUNT_EXPORT_CANCEL]: undefined,
}
