import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { NativeOauthTicketRequest, type NativeOauthTicketResponse } from '@zenqo/contracts/onboarding/native-oauth.ts'
import type { SettingsConnections } from '@zenqo/contracts/settings/connections.ts'
import { z } from 'zod'
import { readBody } from '../../http/read-body.ts'
import type { Owner } from '../../sample/world/owner.ts'
import { defineArea } from '../area.ts'
import { describeWhatsApp } from '../whatsapp/connection.ts'

const TICKET_LIFETIME_MS = 10 * 60_000
const CONNECTED_AT = '2025-01-06T09:00:00.000Z'

/** What the user has connected, and how the application connects more. */
export default defineArea(context => {
  const { owner, database, signedIn, device } = context
  return {
    'GET /api/settings/connections': signedIn(async () =>
      Response.json({ ...describeConnections(owner), apps: [await describeWhatsApp(context)] }),
    ),
    'POST /api/connections/mcp/disconnect': signedIn(async ({ request, account }) => {
      const { connectionId } = await readBody(request, z.object({ connectionId: z.guid() }))
      const { affectedRows } = await database.write(transaction =>
        transaction.query(
          `UPDATE mcp_connections SET status = 'revoked', updated_at = now() WHERE id = $1 AND workspace_id = $2`,
          [connectionId, account.workspaceId],
        ),
      )
      return affectedRows ? Response.json({ ok: true }) : Response.json({ error: 'not_found' }, { status: 404 })
    }),
    'POST /api/oauth/native/ticket': device(async ({ request }) => {
      const { provider } = await readBody(request, NativeOauthTicketRequest)
      const answer: NativeOauthTicketResponse = {
        ticket: crypto.randomUUID(),
        expiresAt: new Date(Date.now() + TICKET_LIFETIME_MS).toISOString(),
        authorizeUrl: `${API_ORIGIN}/auth/connect/${provider}`,
      }
      return Response.json(answer)
    }),
    'POST /api/capture/signin': device(() => Response.json({ ok: true })),
  }
})

function describeConnections({ userId, workspaceId, work, personal, name }: Owner): SettingsConnections {
  const checkedAt = new Date().toISOString()
  return {
    userId,
    workspaceId,
    checkedAt,
    mail: [work, personal].map(({ id, provider, email }) => ({
      connectionId: id,
      provider: provider === 'gmail' ? 'google' : 'microsoft',
      email,
      phase: 'ready',
      sendable: true,
      isDefault: email === work.email,
      status: 'Up to date',
      lastSyncedAt: checkedAt,
      connectedAt: CONNECTED_AT,
    })),
    apps: [],
    linkedin: {
      accessAllowed: true,
      name,
      profileUrl: null,
      peopleRead: 0,
      lastRefreshedAt: null,
      limbs: [],
      liveCount: 0,
    },
    locked: false,
    lockedLine: null,
  }
}
