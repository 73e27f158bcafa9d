/**
 * Holds two separate version strings, so either can change alone.
 */
export const MCP_GUIDE_VERSION = '2026-09-22.1'
export const MCP_GRAPH_VERSION = '2026-09-13.1'
