/** What the page hands the host after it has signed the user in. */
export interface ProvisionBundle {
  deviceToken: string
  userId: string
  deviceId: string
  apiBaseUrl: string
  /** Seconds since the Unix epoch. */
  expiresAt: number
}

export type ProvisionResult = { ok: true } | { ok: false; error: string }

export type DeviceCredentialState =
  | { kind: 'absent' }
  | { kind: 'present'; userId: string; deviceId: string }
  /** The credential is there but cannot be read, or is malformed. */
  | { kind: 'unavailable' }
