import { replicate } from '../../replication-policy.ts'
import {
  arrayOf,
  CLOCK,
  defineTable,
  jsonb,
  NOW,
  RANDOM_UUID,
  text,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** A server of tools that the assistant may use for the user. */
export const mcpConnections = defineTable(
  'mcp_connections',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    workspace_id: uuid({ notNull: true, references: toTable('workspaces', 'cascade') }),
    user_id: uuid({ notNull: true, references: toTable('profiles', 'cascade') }),
    /** notion, slack, granola, whatsapp or another */
    server_kind: varchar(50, { notNull: true }),
    server_url: text({ notNull: true }),
    /** Never delivered. */
    auth_credentials_vault_id: uuid(),
    scopes: arrayOf(text()),
    /** active, degraded, revoked or error */
    status: varchar(20, { notNull: true, default: 'active' }),
    /** Its tools, resources and prompts, and its health. */
    capabilities: jsonb(),
    last_heartbeat_at: timestamp(),
    last_used_at: timestamp(),
    error_reason: text(),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [
      { name: 'mcp_connections_owner_endpoint_uq', on: ['workspace_id', 'user_id', 'server_kind', 'server_url'] },
    ],
    checks: [{ condition: "status IN ('active', 'degraded', 'revoked', 'error')" }],
    indexes: [
      {
        name: 'mcp_connections_whatsapp_workspace_uq',
        on: ['workspace_id'],
        unique: true,
        where: "server_kind = 'whatsapp'",
      },
      ['workspace_id', 'status'],
      { name: 'mcp_connections_owned_source', on: ['id', 'user_id', 'workspace_id'], unique: true },
    ],
  },
)

export const mcpConnectionsReplication = replicate(mcpConnections, {
  undelivered: ['auth_credentials_vault_id'],
  payloadMoves: [['capabilities', 'updated_at']],
})
