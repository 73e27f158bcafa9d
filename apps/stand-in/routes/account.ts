import type { Routes } from '../http/routes.ts'
import { createSampleData, type SampleOptions } from '../sample/sample-data.ts'
import { createOwner } from '../sample/world/owner.ts'
import { createRandom } from '../sample/world/random.ts'

const DAY_MS = 86_400_000

/** What the server does for the account of the sample data's owner. */
export function accountRoutes(sample: SampleOptions): Routes {
  const { userId, workspaceId, work } = createOwner(sample.seed)
  const random = createRandom(`${sample.seed} devices`)
  return {
    'POST /api/auth/device-token': async ({ request }) => {
      const { deviceId = random.uuid() } = (await request.json()) as { deviceId?: string }
      return Response.json({
        deviceToken: `device-${deviceId}`,
        userId,
        apiBaseUrl: sample.origin,
        expiresAt: new Date(Date.now() + 90 * DAY_MS).toISOString(),
        deviceId,
      })
    },
  }
}
