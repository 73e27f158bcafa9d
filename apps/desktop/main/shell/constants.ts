import { join } from 'node:path'

/** Named before anything else: the user-data directory derives from it. */
export const APP_NAME = 'zenqo'

/** Origin of the application's own pages. */
export const APP_ORIGIN = 'app://zenqo'

/** Session of the app page. */
export const RENDERER_PARTITION = 'persist:zenqo'
/** Session of the hidden LinkedIn window. */
export const LINKEDIN_PARTITION = 'persist:linkedin'
/** Session of every call that the host makes to the product server. */
export const SERVER_PARTITION = 'persist:zenqo-server'

const MCP_LOCAL_SOCKET_FILENAME = 'mcp-local.sock'
const MCP_LOCAL_TOKEN_FILENAME = 'mcp-local.token'
export const mcpLocalSocketPath = (userData: string) => join(userData, MCP_LOCAL_SOCKET_FILENAME)
export const mcpLocalTokenPath = (userData: string) => join(userData, MCP_LOCAL_TOKEN_FILENAME)
