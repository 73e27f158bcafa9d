import { isSameJson } from '@zenqo/contracts/json.ts'
import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import type { LocalToolCredential } from './credential.ts'
import { isMarkerId } from './markers/marker.ts'

/** Pins the device credential for an operation, and tells whether it has changed since. */
export function createPinnedCredentials(pin: () => LocalToolCredential | null) {
  return {
    pin,
    isCurrent: (credential: LocalToolCredential) => isSameJson(credential, pin()),
    /** A credential that can own a marker. */
    pinOwner(): Result<LocalToolCredential, 'not_authenticated' | 'binding_mismatch'> {
      const credential = pin()
      if (!credential) return err('not_authenticated')
      return isMarkerId(credential.userId) && isMarkerId(credential.fleetDeviceId)
        ? ok(credential)
        : err('binding_mismatch')
    },
  }
}
export type PinnedCredentials = ReturnType<typeof createPinnedCredentials>

export const ownerOf = ({ userId, fleetDeviceId }: LocalToolCredential) => ({
  ownerUserId: userId,
  ownerDeviceId: fleetDeviceId,
})

export const isOwnedBy = (record: ReturnType<typeof ownerOf>, { userId, fleetDeviceId }: LocalToolCredential) =>
  record.ownerUserId === userId && record.ownerDeviceId === fleetDeviceId
