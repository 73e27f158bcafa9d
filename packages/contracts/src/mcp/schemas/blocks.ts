// Builders of JSON Schemas (2020-12). Every text and list is bounded, and every object is closed.

export interface JsonSchema {
  type?: string | string[]
  enum?: readonly unknown[]
  [keyword: string]: unknown
}
export type Members = Record<string, JsonSchema>

export const text = (maxLength: number, minLength = 1): JsonSchema => ({ type: 'string', minLength, maxLength })
export const matching = (maxLength: number, pattern: string): JsonSchema => ({ ...text(maxLength), pattern })
export const uri = (maxLength: number): JsonSchema => ({ ...text(maxLength), format: 'uri' })
export const choice = (...values: readonly string[]): JsonSchema => ({ type: 'string', enum: values })
export const constant = (value: string | boolean): JsonSchema => ({ type: typeof value, const: value })
export const boolean: JsonSchema = { type: 'boolean' }

export const integer = (minimum: number, maximum?: number): JsonSchema => ({
  type: 'integer',
  minimum,
  ...(maximum !== undefined && { maximum }),
})

export const list = (items: JsonSchema, maxItems: number, minItems = 0): JsonSchema => ({
  type: 'array',
  items,
  ...(minItems > 0 && { minItems }),
  maxItems,
})

export const nullable = (schema: JsonSchema): JsonSchema => ({
  ...schema,
  type: [schema.type ?? [], 'null'].flat(),
  ...(schema.enum && { enum: [...schema.enum, null] }),
})

export const object = (required: Members, optional: Members = {}): JsonSchema => ({
  type: 'object',
  additionalProperties: false,
  properties: { ...required, ...optional },
  required: Object.keys(required),
})

/** Exactly one of several object forms. MCP wants `type: 'object'` at the root of a tool's schemas. */
export const oneOf = (...forms: JsonSchema[]): JsonSchema => ({ type: 'object', oneOf: forms })

/** Names something without revealing its id. */
export const reference = matching(160, '^[A-Za-z0-9_-]+$')
export const timestamp: JsonSchema = { ...text(40), format: 'date-time' }
export const idempotencyKeySchema = matching(128, '^[A-Za-z0-9._:-]+$')
export const cursorSchema = text(512)

export const MAX_PAGES = 10

export const paginationInputProperties = { queryRef: reference, cursor: cursorSchema, limit: integer(1, 50) }
export const paginationInputRules = { dependentRequired: { cursor: ['queryRef'], queryRef: ['cursor'] } }

/** The arguments of a paged read. */
export const paged = (required: Members, optional: Members = {}): JsonSchema => ({
  ...object(required, { ...paginationInputProperties, ...optional }),
  ...paginationInputRules,
})

export const pageSchema = oneOf(
  object({
    queryRef: reference,
    pageNumber: integer(1, MAX_PAGES - 1),
    hasMore: constant(true),
    nextCursor: cursorSchema,
  }),
  object({
    queryRef: reference,
    pageNumber: integer(1, MAX_PAGES),
    hasMore: constant(false),
    nextCursor: { type: 'null' },
  }),
)
