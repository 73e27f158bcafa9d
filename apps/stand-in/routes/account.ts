import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { DeviceTokenMintRequest } from '@zenqo/contracts/devices/device-token.ts'
import type { Routes } from '../http/routes.ts'
import { createSampleData } from '../sample/sample-data.ts'
import type { TableRows } from '../sample/table-rows.ts'
import type { Owner } from '../sample/world/owner.ts'
import type { Sessions } from '../sessions/sessions.ts'

const DAY_MS = 86_400_000

/** What the server does for the account whose data the sample is. */
export function accountRoutes(owner: Owner, sessions: Sessions, seed = 'zenqo'): Routes {
  return {
    'POST /api/auth/device-token': async ({ request }) => {
      if (!sessions.accountOf(request)) return new Response(null, { status: 401 })
      return Response.json(createDeviceCredential(owner, DeviceTokenMintRequest.parse(await request.json()).deviceId))
    },
    'GET /api/account/export': ({ request }) => {
      if (!sessions.accountOf(request)) return new Response(null, { status: 401 })
      const expected = ['x-zenqo-expected-user-id', 'x-zenqo-expected-workspace-id'].map(name =>
        request.headers.get(name),
      )
      if (expected.join() !== [owner.userId, owner.workspaceId].join()) return new Response(null, { status: 403 })
      const lines = exportLines(owner, [...createSampleData({ now: Date.now(), seed })])
      return new Response(lines.map(line => `${JSON.stringify(line)}\n`).join(''), {
        headers: { 'content-type': 'application/x-ndjson' },
      })
    },
  }
}

export const createDeviceCredential = ({ userId }: Owner, deviceId: string = crypto.randomUUID()) => ({
  deviceToken: `device-token-${crypto.randomUUID()}`,
  userId,
  deviceId,
  apiBaseUrl: API_ORIGIN,
  expiresAt: new Date(Date.now() + 90 * DAY_MS).toISOString(),
})

/** The manifest, one line a record, and the footer. */
function exportLines(owner: Owner, tables: TableRows[]): object[] {
  const exportId = crypto.randomUUID()
  const records = tables.flatMap(({ table, rows }) => rows.map(row => ({ collection: table, ...row })))
  const counts: Record<string, number> = {}
  for (const { collection } of records) counts[collection] = (counts[collection] ?? 0) + 1
  const manifest = {
    kind: 'manifest',
    format: 'zenqo.account-export',
    version: 1,
    exportId,
    userId: owner.userId,
    requestWorkspaceId: owner.workspaceId,
    createdAt: new Date().toISOString(),
    scope: 'owned-data-in-current-memberships',
    account: { email: owner.personal.email, provider: 'google' },
    collections: Object.keys(counts).map(name => ({
      name,
      fields: Object.keys(records.find(({ collection }) => collection === name) ?? {}),
    })),
    excluded: [],
  }
  return [manifest, ...records, { kind: 'complete', exportId, totalRecords: records.length, counts }]
}
