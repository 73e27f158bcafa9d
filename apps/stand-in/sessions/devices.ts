import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import type { DeviceTokenMintResponse } from '@zenqo/contracts/devices/device-token.ts'
import { defineRecords, type Records } from '../records/records.ts'
import { asText, DAY_MS } from '../sample/world/moments.ts'
import type { Owner } from '../sample/world/owner.ts'

export interface Device {
  deviceId: string
  /** Counts the tokens minted for it. */
  serial: number
  /** Tokens up to this serial are refused. */
  refusedUpTo: number
}
export const knownDevices = defineRecords<Device>('devices')

/** `token`: those minted so far, while a new one works. `device`: later ones too. */
type DeviceRefusal = 'token' | 'device' | null

/** Device tokens of the sample's owner. Like a session's, they say whose they are, and nothing protects them. */
export interface Devices {
  mint(deviceId?: string): DeviceTokenMintResponse & { deviceId: string }
  /** The device that the request's token names; null without a token of this account. */
  identify(request: Request): { deviceId: string; isRefused: boolean } | null
  refuse(deviceId: string, refusal: DeviceRefusal): void
  list(): Device[]
}

export function createDevices({ userId }: Owner, devices: Records<Device>): Devices {
  // A token can be older than this database, after its tables changed.
  const find = (deviceId: string) => devices.get(deviceId) ?? { deviceId, serial: 1, refusedUpTo: 0 }
  return {
    mint(deviceId = crypto.randomUUID()) {
      const serial = (devices.get(deviceId)?.serial ?? 0) + 1
      devices.set(deviceId, { ...find(deviceId), serial })
      return {
        deviceToken: ['device-token', userId, deviceId, serial].join('.'),
        userId,
        deviceId,
        apiBaseUrl: API_ORIGIN,
        expiresAt: asText(Date.now() + 90 * DAY_MS),
      }
    },
    identify(request) {
      const [scheme, user, deviceId, serial] = (request.headers.get('authorization') ?? '').split('.')
      if (scheme !== 'DeviceToken device-token' || user !== userId || !deviceId) return null
      return { deviceId, isRefused: Number(serial) <= find(deviceId).refusedUpTo }
    },
    refuse(deviceId, refusal) {
      const device = find(deviceId)
      const limits = { token: device.serial, device: Number.MAX_SAFE_INTEGER }
      devices.set(deviceId, { ...device, refusedUpTo: refusal ? limits[refusal] : 0 })
    },
    list: () => devices.values(),
  }
}
