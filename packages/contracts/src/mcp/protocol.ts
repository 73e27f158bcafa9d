export const MCP_DEVICE_PATH = '/api/device/v1/mcp'

/** The protocol revision that goes with a session id issued by the server. */
export const MCP_LEGACY_PROTOCOL_VERSION = '2025-11-25'
/** Where a request declares its protocol version, inside `params._meta`. */
export const MCP_PROTOCOL_METADATA_KEY = 'io.modelcontextprotocol/protocolVersion'

export const MCP_PROTOCOL_HTTP_HEADER = 'MCP-Protocol-Version'
export const MCP_METHOD_HTTP_HEADER = 'Mcp-Method'
export const MCP_NAME_HTTP_HEADER = 'Mcp-Name'
export const MCP_SESSION_HTTP_HEADER = 'Mcp-Session-Id'

export const MCP_ABUSE_BOUNDS = { transport: { maximumRequestBytes: 65_536 } } as const
export const MCP_ERROR_TAXONOMY = { unavailable: { retryable: true } } as const
