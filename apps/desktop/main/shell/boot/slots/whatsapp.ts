/*
 * Supplies a WhatsApp host whose lifecycle calls do nothing, and channel answers that report an
 * unpaired phone. The host and the channels share no state: `registerWhatsAppIpc` uses only
 * `messages`, so neither the host nor the target page affects what is answered.
 */
import { CH } from '@zenqo/contracts/desktop/channels.ts'
import type { DesktopWhatsAppState } from '@zenqo/contracts/whatsapp/session-state.ts'
import type { HostMessages, WebContent } from '../../../../platform/desktop-shell.ts'
import type { ServerTransport } from '../../../server/transport.ts'
import { answerAppPage } from '../../channels/app-page.ts'
import type { SecretsVault } from '../../storage/secrets-vault.ts'

// Where the capture of WhatsApp goes. Without it no phone is paired, and none can be.

export interface WhatsAppHost {
  onSystemResume(): void
  /** Opens the stored pairing again. */
  resume(): Promise<unknown>
  credentialChanged(): Promise<void>
  stop(): Promise<void>
  drain(): Promise<void>
}

const nothing = async () => {}

export const createMacWhatsAppHost: (deps: {
  userData: string
  vault: SecretsVault
  transport: ServerTransport
}) => WhatsAppHost = () => ({
  onSystemResume() {},
  resume: nothing,
  credentialChanged: nothing,
  stop: nothing,
  drain: nothing,
})

/**
 * The shared answer for the state and disconnect channels; its null `error` marks being unpaired
 * as an ordinary state, not a failure.
 */
const UNPAIRED: DesktopWhatsAppState = {
  state: 'unpaired',
  qrDataUrl: null,
  meJid: null,
  lastConnectedAt: null,
  pendingBatches: 0,
  error: null,
}

export const registerWhatsAppIpc: (
  messages: HostMessages,
  host: WhatsAppHost,
  /** The page that hears of every new state. */
  target: () => WebContent | null,
) => void = messages => {
  answerAppPage(messages, CH.WHATSAPP_STATE, () => UNPAIRED)
  // Spreads into a new object, so the error shows only in the answer to connecting and a later
  // state request still gets null.
  answerAppPage(messages, CH.WHATSAPP_CONNECT, () => ({ ...UNPAIRED, error: 'unexpected' }))
  answerAppPage(messages, CH.WHATSAPP_DISCONNECT, () => UNPAIRED)
  answerAppPage(messages, CH.WHATSAPP_PAIRING_CODE, () => ({ ok: false, error: 'not_pairing' }))
}

export interface WhatsAppRuntime {
  socketFactory: unknown
}

/**
 * Null in place of a function: check it before calling.
 */
export const loadWhatsAppRuntime: (() => Promise<WhatsAppRuntime>) | null = null
