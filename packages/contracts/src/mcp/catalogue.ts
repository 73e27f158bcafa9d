import { MCP_EVIDENCE_FACT_SCHEMA } from './schemas/evidence.ts'
import { DISCOVERY_TOOLS } from './tools/discovery-tools.ts'
import { createProfessionalGraphTools } from './tools/graph-tools.ts'
import { READ_TOOLS } from './tools/read-tools.ts'
import { SEND_TOOLS } from './tools/send-tools.ts'
import type { McpTool } from './tools/tool.ts'
import { WRITE_TOOLS } from './tools/write-tools.ts'

/** The tools that the server's MCP route offers to other assistants. The relay forwards calls without consulting it. */
export const MCP_TOOLS: readonly McpTool[] = [
  ...createProfessionalGraphTools(MCP_EVIDENCE_FACT_SCHEMA),
  ...READ_TOOLS,
  ...WRITE_TOOLS,
  ...SEND_TOOLS,
  ...DISCOVERY_TOOLS,
]
