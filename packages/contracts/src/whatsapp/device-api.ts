import { z } from 'zod'
import { uuid } from '../fields.ts'
import { Int4, INT4_MAX, IsoTs, Jid } from './fields.ts'
import { Operation } from './operations.ts'
import { DeviceSessionState } from './session-state.ts'

// Every route is a POST signed with the device credential.
export const CLAIM_PATH = '/api/device/v1/whatsapp/claim'
export const STATUS_PATH = '/api/device/v1/whatsapp/status'
export const EVENTS_PATH = '/api/device/v1/whatsapp/events'

/** Bytes of one batch as JSON. The schema doesn't check it; the sender must. */
export const MAX_BATCH_BYTES = 3_500_000
export const MAX_OPS_PER_BATCH = 500

// Refusals, in the response's `code` or `error`. They override the HTTP status.
export const CONNECTION_REVOKED_CODE = 'whatsapp_connection_revoked'
export const OWNED_BY_OTHER_DEVICE_CODE = 'whatsapp_owned_by_other_device'
export const DEVICE_IDENTITY_REQUIRED_CODE = 'whatsapp_device_identity_required'

/** Numbers the batches of one pairing, from 0. */
const Seq = z.int().min(0)

export const ClaimRequest = z.object({ pairingId: uuid })
export type ClaimRequest = z.infer<typeof ClaimRequest>

export const ClaimResponse = z.object({ ok: z.literal(true), connectionId: uuid })
export type ClaimResponse = z.infer<typeof ClaimResponse>

export const StatusRequest = z.object({
  pairingId: uuid,
  state: DeviceSessionState,
  meJid: Jid.nullable(),
  lastCloseCode: z.int().min(-INT4_MAX).max(INT4_MAX).nullable(),
  pendingBatches: Int4,
  lastConnectedAt: IsoTs.nullable(),
})
export type StatusRequest = z.infer<typeof StatusRequest>

export const StatusResponse = z.object({
  ok: z.literal(true),
  connection: z.enum(['active', 'revoked', 'other_device', 'absent']),
})
export type StatusResponse = z.infer<typeof StatusResponse>

export const WhatsAppBatch = z.object({
  pairingId: uuid,
  seq: Seq,
  ops: z.array(Operation).min(1).max(MAX_OPS_PER_BATCH),
})
export type WhatsAppBatch = z.infer<typeof WhatsAppBatch>

/** A batch is stored once `ackSeq` has reached its `seq`. */
export const EventsResponse = z.object({ ok: z.literal(true), ackSeq: Seq })
export type EventsResponse = z.infer<typeof EventsResponse>
