import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { NativeOauthTicketRequest, type NativeOauthTicketResponse } from '@zenqo/contracts/onboarding/native-oauth.ts'
import type { SettingsConnections } from '@zenqo/contracts/settings/connections.ts'
import type { Routes } from '../http/routes.ts'
import type { Owner } from '../sample/world/owner.ts'
import type { Sessions } from '../sessions/sessions.ts'

const TICKET_LIFETIME_MS = 10 * 60_000
const CONNECTED_AT = '2025-01-06T09:00:00.000Z'

/** What the user has connected, and how the application connects more. */
export function connectionRoutes(owner: Owner, sessions: Sessions): Routes {
  return {
    'GET /api/settings/connections': ({ request }) => {
      const account = sessions.accountOf(request)
      if (!account) return new Response(null, { status: 401 })
      return Response.json(describeConnections(owner))
    },
    'POST /api/oauth/native/ticket': async ({ request }) => {
      if (!isDevice(request)) return new Response(null, { status: 401 })
      const { provider } = NativeOauthTicketRequest.parse(await request.json())
      const answer: NativeOauthTicketResponse = {
        ticket: crypto.randomUUID(),
        expiresAt: new Date(Date.now() + TICKET_LIFETIME_MS).toISOString(),
        authorizeUrl: `${API_ORIGIN}/auth/connect/${provider}`,
      }
      return Response.json(answer)
    },
    'POST /api/capture/signin': ({ request }) =>
      isDevice(request) ? Response.json({ ok: true }) : new Response(null, { status: 401 }),
  }
}

const isDevice = (request: Request) => request.headers.get('authorization')?.startsWith('DeviceToken ') ?? false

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
