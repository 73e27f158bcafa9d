/*
 * Stores a workspace's WhatsApp connection as a row of `mcp_connections` and judges which device
 * may use it. A claim writes the row as `degraded` with a new pairing, and status reports then
 * change its status and heartbeat. `readConnection` supplies the row from which both the verdict
 * and the settings entry are worked out. Since the row holds a single pairing, a claim by another
 * device displaces the one before.
 */
import type { PGlite } from '@electric-sql/pglite'
import type { SettingsConnections } from '@zenqo/contracts/settings/connections.ts'
import type { StatusRequest, StatusResponse } from '@zenqo/contracts/whatsapp/device-api.ts'
import type { DeviceSessionState } from '@zenqo/contracts/whatsapp/session-state.ts'
import type { AreaContext } from '../area.ts'

type Database = Pick<PGlite, 'query'>
export type Verdict = StatusResponse['connection']

const SERVER_URL = 'device://whatsapp'

/** Kept in the row's `capabilities`. */
interface Pairing {
  pairingId: string
  deviceId: string
  /** Null until the phone has accepted the link. */
  linkedAt: string | null
}

export interface WhatsAppConnection {
  id: string
  status: 'active' | 'degraded' | 'revoked' | 'error'
  capabilities: Pairing
  last_heartbeat_at: Date | string | null
}

export async function readConnection(database: Database, workspaceId: string): Promise<WhatsAppConnection | undefined> {
  const { rows } = await database.query<WhatsAppConnection>(
    `SELECT id, status, capabilities, last_heartbeat_at FROM mcp_connections
     WHERE workspace_id = $1 AND server_kind = 'whatsapp'`,
    [workspaceId],
  )
  // One row at most can match: the claim's `ON CONFLICT` needs a unique index on `workspace_id`
  // for this server kind. Without a claim the result is undefined.
  return rows[0]
}

export function verdictFor(connection: WhatsAppConnection | undefined, pairingId: string, deviceId: string): Verdict {
  if (!connection) return 'absent'
  // Revocation is tested before ownership, so for a revoked row every device hears `revoked`, and
  // none hears `other_device`.
  if (connection.status === 'revoked') return 'revoked'
  if (connection.capabilities.deviceId !== deviceId) return 'other_device'
  // The right device with an outdated pairing is refused too. If it claims pairing A and then B, a
  // report for A gets `revoked` and one for B gets `active`.
  return connection.capabilities.pairingId === pairingId ? 'active' : 'revoked'
}

/** Makes this pairing the owner, whatever came before. Returns the connection's id. */
export async function claimConnection(
  database: Database,
  { userId, workspaceId }: { userId: string; workspaceId: string },
  pairing: Pairing,
) {
  // On conflict the row keeps its id but takes the new pairing and loses its error and heartbeat.
  // Setting `degraded` also lifts an earlier revocation, which `verdictFor` would otherwise go on
  // reporting.
  const { rows } = await database.query<{ id: string }>(
    `INSERT INTO mcp_connections (workspace_id, user_id, server_kind, server_url, status, capabilities)
     VALUES ($1, $2, 'whatsapp', $3, 'degraded', $4)
     ON CONFLICT (workspace_id) WHERE server_kind = 'whatsapp' DO UPDATE
     SET status = 'degraded', capabilities = $4, error_reason = NULL, last_heartbeat_at = NULL, updated_at = now()
     RETURNING id`,
    [workspaceId, userId, SERVER_URL, pairing],
  )
  // `RETURNING` yields a row for the insert and for the update alike, so the first one is there.
  return rows[0]!.id
}

/**
 * A state that isn't listed is saved as `degraded`. After `unpaired` the row is revoked, and
 * further reports get that verdict until a new claim.
 */
const STATUS_BY_STATE: Partial<Record<DeviceSessionState, WhatsAppConnection['status']>> = {
  connected: 'active',
  logged_out: 'error',
  unpaired: 'revoked',
}

export async function saveReport(database: Database, connection: WhatsAppConnection, report: StatusRequest) {
  const { capabilities } = connection
  // The first `linkedAt` wins: once it is set, a later `lastConnectedAt` doesn't move it, so the
  // settings' `readingSince` stays put across reconnects. A new claim starts again from null.
  await database.query(
    `UPDATE mcp_connections
     SET status = $2, capabilities = $3, error_reason = $4, last_heartbeat_at = now(), updated_at = now()
     WHERE id = $1`,
    [
      connection.id,
      STATUS_BY_STATE[report.state] ?? 'degraded',
      { ...capabilities, linkedAt: capabilities.linkedAt ?? report.lastConnectedAt },
      report.state === 'logged_out' ? report.state : null,
    ],
  )
}

/** WhatsApp's entry among the apps of the settings. A pairing that never linked a phone counts as not connected. */
export async function describeWhatsApp({ database, owner }: AreaContext): Promise<SettingsConnections['apps'][number]> {
  const stored = await database.read(reader => readConnection(reader, owner.workspaceId))
  // A missing row, a pairing without `linkedAt` and a revoked row all become null here, and the
  // entry then offers no connection id.
  const linked = stored?.capabilities.linkedAt && stored.status !== 'revoked' ? stored : null
  // A `logged_out` report is stored as `error`. The connection still counts as linked, so the
  // entry keeps its id while asking for attention.
  const needsAttention = linked?.status === 'error'
  const connectedStatus = needsAttention ? 'Needs attention' : 'Connected'
  return {
    kind: 'whatsapp',
    label: 'WhatsApp',
    description: 'Chats and contacts, read on your Mac',
    authKind: 'qr',
    connectionId: linked?.id ?? null,
    status: linked ? connectedStatus : 'Not connected',
    needsAttention,
    readingSince: linked?.capabilities.linkedAt ?? null,
    dataThrough: linked?.last_heartbeat_at ? new Date(linked.last_heartbeat_at).toISOString() : null,
    connectPath: '/dashboard/settings/integrations',
  }
}
