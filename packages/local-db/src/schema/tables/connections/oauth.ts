import {
  arrayOf,
  bigserial,
  boolean,
  defineTable,
  EMPTY_LIST,
  jsonb,
  NOW,
  text,
  timestamp,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** An OAuth flow in progress. */
export const oauthSessions = defineTable(
  'oauth_sessions',
  {
    id: bigserial({ primaryKey: true }),
    state: varchar(200, { notNull: true, unique: true }),
    user_id: uuid(),
    provider: varchar(50, { notNull: true }),
    next: text(),
    code_verifier: text(),
    scopes: jsonb(),
    expires_at: timestamp({ notNull: true }),
    consumed_at: timestamp(),
    created_at: timestamp({ notNull: true, default: NOW }),
    /** desktop, ios, or null for a browser. The callback returns there, never to an address from the request. */
    native_client: text(),
    native_device_id: uuid(),
    mcp_connection_id: uuid(),
  },
  {
    checks: [
      { condition: "native_client IN ('desktop', 'ios')" },
      { condition: '(native_client IS NULL) = (native_device_id IS NULL)' },
    ],
  },
)

/** A provider's OAuth endpoints and options. */
export const providerConfigs = defineTable('provider_configs', {
  id: bigserial({ primaryKey: true }),
  provider: varchar(50, { notNull: true, unique: true }),
  authorize_url: text({ notNull: true }),
  token_url: text({ notNull: true }),
  default_scopes: arrayOf(text(), { notNull: true, default: EMPTY_LIST }),
  use_pkce: boolean({ notNull: true, default: false }),
  prompt_mode: text(),
  config: jsonb(),
  created_at: timestamp({ notNull: true, default: NOW }),
  updated_at: timestamp({ notNull: true, default: NOW }),
})
