import { MCP_TOOLS } from '@zenqo/contracts/mcp/catalogue.ts'
import { MCP_DEVICE_PATH, MCP_LEGACY_PROTOCOL_VERSION } from '@zenqo/contracts/mcp/protocol.ts'
import { MCP_RECIPES } from '@zenqo/contracts/mcp/recipes.ts'
import { MCP_GUIDE_VERSION } from '@zenqo/contracts/mcp/schemas/versions.ts'
import { z } from 'zod'
import type { Handler } from '../../http/routes.ts'
import { defineArea } from '../area.ts'
import { listPrompts, renderPrompt } from './prompts.ts'
import { createSampleTools } from './sample-tools.ts'

const PROTOCOL_VERSIONS = [MCP_LEGACY_PROTOCOL_VERSION, '2025-06-18', '2025-03-26']
const [INVALID_REQUEST, METHOD_NOT_FOUND, INVALID_PARAMS, UNAUTHORIZED] = [-32600, -32601, -32602, -32001]

const Params = z.record(z.string(), z.unknown())
const Frame = z.object({
  jsonrpc: z.literal('2.0'),
  id: z.union([z.string(), z.number()]).optional(),
  method: z.string().optional(),
  params: Params.default({}),
})
type Frame = z.infer<typeof Frame>
type Answer = { result: object } | { error: { code: number; message: string } }

const failure = (code: number, message: string): Answer => ({ error: { code, message } })
const toolError = (text: string): Answer => ({ result: { isError: true, content: [{ type: 'text', text }] } })

/** The MCP route behind the host's relay. It is stateless: a shim that reconnects has no session id. */
export default defineArea(context => {
  const tools = createSampleTools(context)

  async function callTool(name: unknown, input: unknown): Promise<Answer> {
    if (!MCP_TOOLS.some(tool => tool.name === name)) return failure(INVALID_PARAMS, 'Unknown tool.')
    const run = tools.get(String(name))
    if (!run) return toolError(`The sample server answers only ${[...tools.keys()].join(', ')}.`)
    try {
      const structuredContent = await run(input)
      return { result: { structuredContent, content: [{ type: 'text', text: JSON.stringify(structuredContent) }] } }
    } catch (error) {
      if (error instanceof z.ZodError) return toolError(z.prettifyError(error))
      throw error
    }
  }

  async function answer({ method, params }: Frame): Promise<Answer> {
    const input = Params.safeParse(params.arguments).data ?? {}
    switch (method) {
      case 'initialize':
        return { result: describeServer(params.protocolVersion) }
      case 'ping':
        return { result: {} }
      case 'tools/list':
        return { result: listTools() }
      case 'tools/call':
        return callTool(params.name, input)
      case 'prompts/list':
        return { result: listPrompts() }
      case 'prompts/get':
        return getPrompt(params.name, input)
      default:
        return failure(METHOD_NOT_FOUND, 'Method not found.')
    }
  }

  const handle = context.device(async ({ request }) => {
    const frame = Frame.safeParse(await request.json().catch(() => null)).data
    if (!frame) return refusal(failure(INVALID_REQUEST, 'Invalid request.'), { status: 400 })
    if (frame.id === undefined || frame.method === undefined) return new Response(null, { status: 202 })
    return Response.json({ jsonrpc: '2.0', id: frame.id, ...(await answer(frame)) })
  })

  /** An assistant can only read a refused credential as a JSON-RPC error. */
  const handleAsJsonRpc: Handler = async call => {
    const response = await handle(call)
    const { status, headers } = response
    if (status !== 401 && status !== 403) return response
    return refusal(failure(UNAUTHORIZED, 'Sign in to zenqo on this Mac.'), { status, headers })
  }
  return { [`POST ${MCP_DEVICE_PATH}`]: handleAsJsonRpc }
})

const refusal = (answer: Answer, init: ResponseInit) => Response.json({ jsonrpc: '2.0', id: null, ...answer }, init)

const describeServer = (wanted: unknown) => ({
  protocolVersion: PROTOCOL_VERSIONS.find(version => version === wanted) ?? MCP_LEGACY_PROTOCOL_VERSION,
  capabilities: { tools: { listChanged: true }, prompts: {} },
  serverInfo: { name: 'zenqo', version: MCP_GUIDE_VERSION },
})

const listTools = () => ({
  tools: MCP_TOOLS.map(({ name, description, annotations, inputSchema, outputSchema }) => ({
    name,
    title: annotations.title,
    description,
    annotations,
    inputSchema,
    outputSchema,
  })),
})

function getPrompt(name: unknown, values: Record<string, unknown>): Answer {
  const recipe = MCP_RECIPES.find(known => known.name === name)
  if (!recipe) return failure(INVALID_PARAMS, 'Unknown prompt.')
  const missing = recipe.arguments.find(argument => argument.required && !values[argument.name])
  if (missing) return failure(INVALID_PARAMS, `The argument ${missing.name} is required.`)
  return { result: renderPrompt(recipe, values) }
}
