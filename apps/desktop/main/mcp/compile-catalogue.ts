import { setImmediate as nextTask } from 'node:timers/promises'
import { MCP_TOOLS } from '@zenqo/contracts/mcp/catalogue.ts'
import { MCP_RECIPES } from '@zenqo/contracts/mcp/recipes.ts'
import { MCP_PROMPTS_GET_RESULT_SCHEMA, MCP_PROMPTS_LIST_RESULT_SCHEMA } from '@zenqo/contracts/mcp/schemas/prompts.ts'
import addFormats from 'ajv-formats'
import { Ajv2020 } from 'ajv/dist/2020.js'

/** Strict: it refuses unknown keywords and formats, and keywords that don't fit the declared type. */
export const createSchemaValidator = () => addFormats(new Ajv2020({ strict: true, strictRequired: false }))

/** A start-up check: rejects if a schema of the catalogue is invalid. Yields after each, so that the host stays responsive. */
export async function compileCatalogue(tools = MCP_TOOLS): Promise<void> {
  const validator = createSchemaValidator()
  const schemas = [
    ...tools.flatMap(({ inputSchema, outputSchema }) => [inputSchema, outputSchema]),
    ...MCP_RECIPES.map(({ inputSchema }) => inputSchema),
    MCP_PROMPTS_LIST_RESULT_SCHEMA,
    MCP_PROMPTS_GET_RESULT_SCHEMA,
  ]
  for (const schema of schemas) {
    validator.compile(schema)
    await nextTask()
  }
}
