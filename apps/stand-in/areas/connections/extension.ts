/*
 * Hands a device credential to the browser extension in two steps. A signed-in page mints a random
 * grant, and the extension, which has no session yet, presents it on a route without the sign-in
 * wrapper. The grants map links the two and lives in memory, so a restart voids grants that are
 * still open.
 */
import { randomBytes } from 'node:crypto'
import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import {
  ExtensionProvisionGrantMintRequest,
  ExtensionProvisionRequest,
  type ExtensionProvisionGrantMintResponse,
} from '@zenqo/contracts/devices/device-token.ts'
import { readBody } from '../../http/read-body.ts'
import { HttpError } from '../../http/responses.ts'
import type { Routes } from '../../http/routes.ts'
import type { AreaContext } from '../area.ts'

const GRANT_LIFETIME_MS = 60_000

/** The page mints a one-time grant, and the browser extension redeems it for a device credential. */
export function extensionRoutes({ signedIn, devices, time }: AreaContext): Routes {
  // `deviceId` is undefined when the page named no device.
  const grants = new Map<string, { deviceId: string | undefined; expiresAt: number }>()
  return {
    'POST /api/auth/extension-provision-grant': signedIn(async ({ request }) => {
      const { deviceId } = await readBody(request, ExtensionProvisionGrantMintRequest)
      const grant = randomBytes(32).toString('base64url')
      const expiresAt = time.now() + GRANT_LIFETIME_MS
      grants.set(grant, { deviceId, expiresAt })
      return Response.json({
        protocolVersion: 4,
        grant,
        apiBaseUrl: API_ORIGIN,
        expiresAt: new Date(expiresAt).toISOString(),
      } satisfies ExtensionProvisionGrantMintResponse)
    }),
    'POST /api/extension/v1/auth/provision': async ({ request }) => {
      const { grant } = await readBody(request, ExtensionProvisionRequest)
      const minted = grants.get(grant)
      // Deleted before the check, so an attempt spends the grant even if it turns out to have
      // expired.
      grants.delete(grant)
      // The last millisecond still counts: a grant minted at 0 works at 60000 and is refused at
      // 60001.
      if (!minted || minted.expiresAt < time.now()) throw new HttpError(401, { error: 'invalid_grant' })
      // A grant without a device gets a new id here. `presentedDeviceId` is then undefined, and
      // JSON leaves it out.
      const deviceId = minted.deviceId ?? crypto.randomUUID()
      return Response.json({ ...devices.mint(deviceId), deviceId, presentedDeviceId: minted.deviceId })
    },
  }
}
