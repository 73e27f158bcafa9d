/*
 * Lists the AI apps that may reach the workspace and takes their access away. Disconnecting is
 * gradual: the entry stays in its record, marked as in flight with an end time, and the list drops
 * it once the clock reaches that time. Older grants live in a record of their own and disappear at
 * once when revoked.
 */
import type { SettingsAssistants } from '@zenqo/contracts/settings/assistants.ts'
import type { McpGrant } from '@zenqo/contracts/settings/integrations.ts'
import { z } from 'zod'
import { readBody } from '../../http/read-body.ts'
import { HttpError } from '../../http/responses.ts'
import type { Routes } from '../../http/routes.ts'
import { defineRecords } from '../../records/records.ts'
import type { AreaContext } from '../area.ts'

/**
 * How long a disconnected app stays listed as in flight, in milliseconds.
 */
const REMOVAL_MS = 3000

/** The AI apps that may reach the workspace, by client id. `removedAt` is when a removal under way will be complete. */
export const assistants = defineRecords<SettingsAssistants['connections'][number] & { removedAt?: number }>(
  'connections.assistants',
)
export const olderGrants = defineRecords<McpGrant>('connections.older-grants')

/**
 * Sent with the list so that the page can put words to the scope names that each connection
 * carries.
 */
const SCOPE_CATALOG = [
  { scope: 'network:read', group: 'Read', title: 'Your network', description: 'People, companies and notes.' },
  { scope: 'mail:read', group: 'Read', title: 'Your mail', description: 'Messages and meetings.' },
  { scope: 'drafts:write', group: 'Write', title: 'Drafts', description: 'Writes drafts that you send yourself.' },
  { scope: 'people:discover', group: 'Discover', title: 'New people', description: 'Searches beyond your network.' },
]

const Disconnect = z.object({ action: z.literal('disconnect'), clientId: z.string(), requestId: z.guid() })

/**
 * An entry without `removedAt` counts as ending at Infinity, so the list filter keeps it.
 */
export function assistantRoutes({ signedIn, records, owner, time }: AreaContext): Routes {
  return {
    'GET /api/settings/mcp-sessions': signedIn(() =>
      Response.json({
        account: owner.work.email,
        connections: records(assistants)
          .values()
          .filter(({ removedAt = Infinity }) => removedAt > time.now()),
        scopeCatalog: SCOPE_CATALOG,
      } satisfies SettingsAssistants),
    ),
    'POST /api/settings/mcp-sessions': signedIn(async ({ request }) => {
      const { clientId } = await readBody(request, Disconnect)
      const assistant = records(assistants).get(clientId)
      if (!assistant) throw new HttpError(404, { error: 'not_found' })
      // `removedAt` comes before the spread, so an earlier value wins and a repeated request can't
      // prolong the removal. Disconnecting at 10000 sets 13000, and asking again at 12000 still
      // leaves 13000.
      records(assistants).set(clientId, {
        removedAt: time.now() + REMOVAL_MS,
        ...assistant,
        disconnectState: 'inflight',
      })
      return Response.json({ ok: true }, { status: 202 })
    }),
    'POST /api/settings/mcp-grants/revoke': signedIn(async ({ request }) => {
      const { grantId } = await readBody(request, z.object({ grantId: z.string() }))
      // The result of the delete doubles as the existence check, so revoking the same grant twice
      // answers 404 the second time.
      if (!records(olderGrants).delete(grantId)) throw new HttpError(404, { error: 'not_found' })
      return Response.json({ ok: true })
    }),
  }
}
