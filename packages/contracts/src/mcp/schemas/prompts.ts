import { boolean, choice, constant, list, matching, object, text } from './blocks.ts'

export const promptArgumentSchema = object({
  name: matching(120, '^[a-z][A-Za-z0-9]*$'),
  description: text(500),
  required: boolean,
})

export const MCP_PROMPT_DEFINITION_SCHEMA = object({
  name: matching(120, '^[a-z][a-z0-9_]*$'),
  title: text(160),
  description: text(1000),
  arguments: list(promptArgumentSchema, 8),
})

export const MCP_PROMPTS_LIST_RESULT_SCHEMA = object({ prompts: list(MCP_PROMPT_DEFINITION_SCHEMA, 32) })

export const promptMessageSchema = object({
  role: choice('user', 'assistant'),
  content: object({ type: constant('text'), text: text(32_000) }),
})

export const MCP_PROMPTS_GET_RESULT_SCHEMA = object({
  description: text(1000),
  messages: list(promptMessageSchema, 8, 1),
})
