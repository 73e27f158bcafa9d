import { MCP_TOOLS } from '@zenqo/contracts/mcp/catalogue.ts'
import { MCP_RECIPES } from '@zenqo/contracts/mcp/recipes.ts'
import { pageSchema } from '@zenqo/contracts/mcp/schemas/blocks.ts'
import { expect, test } from 'vitest'
import { compileCatalogue, createSchemaValidator } from './compile-catalogue.ts'

const AT = '2026-01-05T09:00:00Z'
const tool = (name: string) => MCP_TOOLS.find(each => each.name === name)!
const page = (pageNumber: number, hasMore: boolean, nextCursor: string | null) => ({
  queryRef: 'q',
  pageNumber,
  hasMore,
  nextCursor,
})
const sent = {
  sendRef: 's',
  channel: 'email',
  state: 'sent',
  cancellable: false,
  cancellableUntil: 'not_cancellable',
  recordedAt: AT,
}

test('the catalogue compiles, and an unknown keyword or format fails it', async () => {
  await compileCatalogue()
  for (const inputSchema of [
    { type: 'string', maxLenght: 1 },
    { type: 'string', format: 'phone' },
  ]) {
    await expect(compileCatalogue([{ ...tool('debrief'), inputSchema }])).rejects.toThrow('unknown')
  }
})

test.each([
  ['a page', pageSchema, [page(9, true, 'c'), page(10, false, null)], [page(10, true, 'c'), page(1, false, 'c')]],
  [
    'get_meeting_brief',
    tool('get_meeting_brief').inputSchema,
    [{ meetingRef: 'm' }, { startsAfter: AT, startsBefore: AT }],
    [
      {},
      { startsAfter: AT },
      { meetingRef: 'm', startsAfter: AT },
      { meetingRef: 'm', cursor: 'c' },
      { meetingRef: 'a.b' },
    ],
  ],
  [
    'who_do_i_know_v2',
    tool('who_do_i_know_v2').inputSchema,
    [{ filters: { cities: ['Oslo'] } }],
    [{ limit: 5 }, { filters: {} }, { relationship: { state: 'observed_contact', since: AT } }],
  ],
  [
    'an email send receipt',
    tool('send_email').outputSchema,
    [sent],
    [
      { ...sent, cancellable: true },
      { ...sent, state: 'failed' },
    ],
  ],
])('the schema of %s tells good from bad', (_, schema, accepted, refused) => {
  const isValid = createSchemaValidator().compile(schema)
  expect(accepted.filter(value => !isValid(value))).toEqual([])
  expect(refused.filter(value => isValid(value))).toEqual([])
})

test.each(MCP_RECIPES)('the recipe $name agrees with its schema and its tools', recipe => {
  expect(recipe.inputSchema.required).toEqual(recipe.arguments.filter(each => each.required).map(each => each.name))
  expect(new Set(recipe.requiredTools.flatMap(({ name }) => tool(name).scopes))).toEqual(new Set(recipe.requiredScopes))
})
