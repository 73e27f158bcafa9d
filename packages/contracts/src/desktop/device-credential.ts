import { z } from 'zod'
import { uuid } from '../fields.ts'

/** What the page hands the host after it has signed the user in. */
export type ProvisionBundle = z.infer<typeof ProvisionBundle>
export const ProvisionBundle = z.strictObject({
  deviceToken: z.string().min(1),
  userId: uuid,
  deviceId: uuid,
  apiBaseUrl: z.url(),
  /** Seconds since the Unix epoch. */
  expiresAt: z.int().positive(),
})

export type ProvisionResult = { ok: true } | { ok: false; error: string }

export type DeviceCredentialState =
  | { kind: 'absent' }
  | { kind: 'present'; userId: string; deviceId: string }
  /** The credential is there but cannot be read, or is malformed. */
  | { kind: 'unavailable' }
