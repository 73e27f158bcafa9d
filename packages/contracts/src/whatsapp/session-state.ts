import { z } from 'zod'
import { IsoTs, Jid } from './fields.ts'

export const DeviceSessionState = z.enum([
  'unpaired',
  'pairing',
  'connecting',
  'connected',
  'reconnecting',
  'parked',
  'logged_out',
])
export type DeviceSessionState = z.infer<typeof DeviceSessionState>

/** What the host tells the page about the WhatsApp session. */
export const DesktopWhatsAppState = z.object({
  state: DeviceSessionState,
  /** The code to scan, as a data URL, while there is one to show. */
  qrDataUrl: z.string().nullable(),
  meJid: Jid.nullable(),
  lastConnectedAt: IsoTs.nullable(),
  /** Batches that wait for their upload. */
  pendingBatches: z.int().min(0),
  error: z.string().max(64).nullable(),
})
export type DesktopWhatsAppState = z.infer<typeof DesktopWhatsAppState>

/** A phone number in E.164 form. */
export const PairingPhone = z.string().regex(/^\+[1-9]\d{6,14}$/)

export const PairingCodeResult = z.discriminatedUnion('ok', [
  z.object({ ok: z.literal(true), code: z.string().regex(/^[0-9A-Z]{8}$/) }),
  z.object({
    ok: z.literal(false),
    error: z.enum(['invalid_phone', 'not_pairing', 'request_failed', 'forbidden_origin']),
  }),
])
export type PairingCodeResult = z.infer<typeof PairingCodeResult>
