/*
 * Lists, adds and disconnects the MCP servers that the owner has linked to the app. Each server is
 * one row whose status carries its state: it is added as revoked, and a disconnect only sets it
 * back to revoked. The connect route hands out the address where the user allows access and
 * doesn't make the row active itself.
 */
import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { McpConnectionRequest, type McpConnectionResponse } from '@zenqo/contracts/onboarding/mcp-connection.ts'
import type { SettingsApp } from '@zenqo/contracts/settings/connections.ts'
import type { RowOf } from '@zenqo/local-db/schema/table-row.ts'
import type { mcpConnections } from '@zenqo/local-db/schema/tables/connections/mcp-connections.ts'
import { readBody } from '../../http/read-body.ts'
import { HttpError } from '../../http/responses.ts'
import type { Routes } from '../../http/routes.ts'
import type { AreaContext } from '../area.ts'
import { ConnectionRequest } from './mail-accounts.ts'

type Connection = RowOf<typeof mcpConnections>

/** The apps that are offered by name. Any other server has the kind "custom". */
export const NAMED_APPS = {
  notion: { label: 'Notion', serverUrl: 'https://mcp.notion.example/mcp' },
  slack: { label: 'Slack', serverUrl: 'https://mcp.slack.example/mcp' },
  granola: { label: 'Granola', serverUrl: 'https://mcp.granola.example/mcp' },
}

export async function readApps({ database, owner }: AreaContext): Promise<Connection[]> {
  const { rows } = await database.read(reader =>
    reader.query<Connection>('SELECT * FROM mcp_connections WHERE user_id = $1 ORDER BY created_at, id', [
      owner.userId,
    ]),
  )
  return rows
}

export async function describeApps(context: AreaContext): Promise<SettingsApp[]> {
  // A revoked row counts as no connection: a named app then shows as not connected, and a custom
  // server drops out of the list.
  const live = (await readApps(context)).filter(({ status }) => status !== 'revoked')
  const named = Object.entries(NAMED_APPS).map(([kind, { label, serverUrl }]) =>
    describeApp(
      kind,
      label,
      serverUrl,
      live.find(row => row.server_kind === kind),
    ),
  )
  const custom = live
    .filter(row => row.server_kind === 'custom')
    .map(row => describeApp('custom', new URL(row.server_url).hostname, row.server_url, row))
  return [...named, ...custom]
}

/**
 * A row in error still counts as a connection and keeps its id and dates; only the status text and
 * `needsAttention` differ.
 */
function describeApp(kind: string, label: string, serverUrl: string, row: Connection | undefined): SettingsApp {
  const needsAttention = row?.status === 'error'
  const connectedStatus = needsAttention ? 'Needs attention' : 'Connected'
  return {
    kind,
    label,
    serverUrl,
    description: `Qiro can work with ${label}`,
    authKind: 'oauth',
    connectionId: row?.id ?? null,
    status: row ? connectedStatus : 'Not connected',
    needsAttention,
    readingSince: row ? new Date(row.created_at).toISOString() : null,
    dataThrough: row ? new Date(row.updated_at).toISOString() : null,
    connectPath: '/api/connections/mcp',
  }
}

/**
 * Updates by id alone, without checking the owner or whether the row exists, so callers look the
 * connection up first, as the disconnect route does with `findApp`.
 */
export const setAppStatus = ({ database }: AreaContext, connectionId: string, status: 'active' | 'revoked' | 'error') =>
  database.write(transaction =>
    transaction.query('UPDATE mcp_connections SET status = $2, updated_at = now() WHERE id = $1', [
      connectionId,
      status,
    ]),
  )

/** Finds the server's row or adds one. A new row counts as revoked until the user allows access. */
export async function registerApp({ database, owner }: AreaContext, serverUrl: string): Promise<Connection> {
  const kind = Object.entries(NAMED_APPS).find(([, app]) => app.serverUrl === serverUrl)?.[0] ?? 'custom'
  // The update on conflict changes nothing, but it makes RETURNING yield the existing row; DO
  // NOTHING would yield none. An existing row keeps its status, so an active connection stays
  // active.
  const { rows } = await database.write(transaction =>
    transaction.query<Connection>(
      `INSERT INTO mcp_connections (workspace_id, user_id, server_kind, server_url, status) VALUES ($1, $2, $3, $4, 'revoked')
       ON CONFLICT (workspace_id, user_id, server_kind, server_url) DO UPDATE SET server_url = excluded.server_url
       RETURNING *`,
      [owner.workspaceId, owner.userId, kind, serverUrl],
    ),
  )
  return rows[0]!
}

export function appRoutes(context: AreaContext): Routes {
  // Searches only the owner's rows, so another user's id gets the 404. Revoked rows are found too,
  // which lets a disconnected app be connected again by its id.
  async function findApp(connectionId: string) {
    const app = (await readApps(context)).find(({ id }) => id === connectionId)
    if (!app) throw new HttpError(404, { code: 'MCP_NOT_FOUND' })
    return app
  }
  async function addApp(serverUrl: string) {
    // The dots in front make the match stop at whole labels. If the API host were `api.example`,
    // then `api.example` and `mcp.api.example` would be refused, but `myapi.example` would not.
    if (`.${new URL(serverUrl).hostname}`.endsWith(`.${new URL(API_ORIGIN).hostname}`)) {
      throw new HttpError(422, { code: 'MCP_OWN_URL' })
    }
    const app = await registerApp(context, serverUrl)
    // Rows that are revoked or in error pass, so the user can allow access again.
    if (app.status === 'active') throw new HttpError(409, { code: 'MCP_ALREADY_CONNECTED' })
    return app
  }
  return {
    'POST /api/connections/mcp': context.signedIn(async ({ request }) => {
      const target = await readBody(request, McpConnectionRequest)
      const app = 'connectionId' in target ? await findApp(target.connectionId) : await addApp(target.serverUrl)
      return Response.json({
        connectionId: app.id,
        serverUrl: app.server_url,
        authorizeUrl: new URL('/authorize', app.server_url).href,
      } satisfies McpConnectionResponse)
    }),
    'POST /api/connections/mcp/disconnect': context.signedIn(async ({ request }) => {
      const { id } = await findApp((await readBody(request, ConnectionRequest)).connectionId)
      await setAppStatus(context, id, 'revoked')
      return Response.json({ ok: true })
    }),
  }
}
