import { z } from 'zod'
import { timestamp, uuid } from '../fields.ts'

// A device acts for its user with a credential that the server mints.

/** A response that refuses the device credential carries this header with exactly this value. */
export const DEVICE_CREDENTIAL_REJECTION_HEADER = 'X-Zenqo-Device-Credential-Rejected'
export const DEVICE_CREDENTIAL_REJECTION_VALUE = '1'

export const FleetDevicePlatform = z.enum(['chrome_extension', 'mac_daemon', 'ios', 'windows_daemon'])
export type FleetDevicePlatform = z.infer<typeof FleetDevicePlatform>

/** `POST /api/auth/device-token` */
export const DeviceTokenMintRequest = z.object({
  /** The fleet device to bind, when the caller has one. */
  deviceId: uuid.optional(),
  /** Which work the device is first listed for; the browser extension's when absent. */
  platform: FleetDevicePlatform.optional(),
})
export type DeviceTokenMintRequest = z.infer<typeof DeviceTokenMintRequest>

export const DeviceTokenMintResponse = z.object({
  deviceToken: z.string().min(20),
  userId: uuid,
  apiBaseUrl: z.url(),
  expiresAt: timestamp,
  /** The fleet device that the credential was bound to. */
  deviceId: uuid.optional(),
})
export type DeviceTokenMintResponse = z.infer<typeof DeviceTokenMintResponse>

// The browser extension gets its credential in two steps: the page mints a short-lived grant, the extension redeems it.

/** 32 bytes in base64url. */
export const ExtensionProvisionGrant = z.string().regex(/^[A-Za-z0-9_-]{43}$/)

/** `POST /api/auth/extension-provision-grant` */
export const ExtensionProvisionGrantMintRequest = z.strictObject({
  /** The device id that the extension announced on the page. */
  deviceId: uuid.optional(),
})
export type ExtensionProvisionGrantMintRequest = z.infer<typeof ExtensionProvisionGrantMintRequest>

export const ExtensionProvisionGrantMintResponse = z.strictObject({
  protocolVersion: z.literal(4),
  grant: ExtensionProvisionGrant,
  apiBaseUrl: z.url(),
  /** The grant's. */
  expiresAt: timestamp,
})
export type ExtensionProvisionGrantMintResponse = z.infer<typeof ExtensionProvisionGrantMintResponse>

/** `POST /api/extension/v1/auth/provision` */
export const ExtensionProvisionRequest = z.strictObject({ grant: ExtensionProvisionGrant })
export type ExtensionProvisionRequest = z.infer<typeof ExtensionProvisionRequest>

export const ExtensionProvisionResponse = z.strictObject({
  ...DeviceTokenMintResponse.shape,
  deviceId: uuid,
  /** The device id of the grant's mint, if it had one. */
  presentedDeviceId: uuid.optional(),
})
