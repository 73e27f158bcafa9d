/*
 * Describes the request that registers or authorises an MCP server and its answer, which carries
 * the address for authorising.
 */
import { z } from 'zod'
import { units, uuid } from '../fields.ts'

/**
 * Both forms are strict, so a request with `serverUrl` and `connectionId` together fits neither.
 */
export const McpConnectionRequest = z.union([
  /** Registers a server. */
  z.strictObject({ serverUrl: z.url().check(units(1, 2048)) }),
  /** Authorises a connection that exists. */
  z.strictObject({ connectionId: uuid }),
])
export type McpConnectionRequest = z.infer<typeof McpConnectionRequest>

export const McpConnectionResponse = z.object({ connectionId: uuid, serverUrl: z.url(), authorizeUrl: z.url() })
export type McpConnectionResponse = z.infer<typeof McpConnectionResponse>
