export type DeviceSessionState =
  | 'unpaired'
  | 'pairing'
  | 'connecting'
  | 'connected'
  | 'reconnecting'
  | 'parked'
  | 'logged_out'

export interface DesktopWhatsAppState {
  state: DeviceSessionState
  /** The code to scan, as a data URL, while there is one to show. */
  qrDataUrl: string | null
  meJid: string | null
  /** ISO 8601. */
  lastConnectedAt: string | null
  /** Batches that wait for their upload. */
  pendingBatches: number
  error: string | null
}

export type PairingCodeResult =
  /** Eight capital letters and digits. */
  | { ok: true; code: string }
  | { ok: false; error: 'invalid_phone' | 'not_pairing' | 'request_failed' | 'forbidden_origin' }
