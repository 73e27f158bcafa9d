/*
 * Defines the shape of an MCP tool and the helpers that complete it. A tool file passes a
 * `ToolDefinition` to `defineTool`, which adds the version, the status and a default availability,
 * and takes its annotations from `reads` or `writes`. The result is plain data: nothing here runs
 * a tool or checks a scope.
 */
import type { JsonSchema } from '../schemas/blocks.ts'

/**
 * Each template expands to a union of exact strings, so `read:mail` compiles and `send:mail` does
 * not.
 */
export type McpScope =
  | `read:${'people' | 'signals' | 'mail' | 'calendar'}`
  | `write:${'debriefs' | 'notes' | 'groups' | 'reminders' | 'drafts'}`
  | `send:${'email' | 'linkedin'}`
  | `discover:${'linkedin' | 'people'}`

export interface McpAnnotations {
  title: string
  readOnlyHint: boolean
  destructiveHint: boolean
  idempotentHint: boolean
  openWorldHint: boolean
}

export interface McpTool {
  name: string
  version: number
  /** Guidance for the calling assistant. */
  description: string
  category: 'read' | 'additive_write' | 'draft' | 'approval' | 'send' | 'discovery'
  status: 'published'
  scopes: McpScope[]
  /** Where the tool runs. */
  availability: 'server' | 'mac_daemon_live_and_runtime_proven' | 'chrome_extension_live'
  requiredHostCapabilities?: ('linkedin.send_dm' | 'linkedin.search_people' | 'linkedin.collect_candidate_evidence')[]
  rateLimitClass:
    | 'read_standard'
    | 'read_context'
    | 'status_poll'
    | 'write_standard'
    | 'send_guarded'
    | 'discovery_start'
  annotations: McpAnnotations
  inputSchema: JsonSchema
  outputSchema: JsonSchema
}

/**
 * Callers can set only these two hints; the choice of `reads` or `writes` settles the other two.
 */
type Hints = Partial<Pick<McpAnnotations, 'destructiveHint' | 'openWorldHint'>>

/**
 * `hints` is spread last so that it can replace the `false` defaults.
 */
export const reads = (title: string, hints?: Hints): McpAnnotations => ({
  title,
  readOnlyHint: true,
  destructiveHint: false,
  idempotentHint: true,
  openWorldHint: false,
  ...hints,
})

/** Writes are idempotent too, by their key. */
export const writes = (title: string, hints?: Hints): McpAnnotations => ({
  ...reads(title, hints),
  readOnlyHint: false,
})

export type ToolDefinition = Omit<McpTool, 'version' | 'status' | 'availability'> &
  Partial<Pick<McpTool, 'availability'>>

/**
 * The defaults come first so that a given `availability` wins. A key present with the value
 * `undefined` would win too, so leave it out instead.
 */
export const defineTool = (definition: ToolDefinition): McpTool => ({
  version: 1,
  status: 'published',
  availability: 'server',
  ...definition,
})
