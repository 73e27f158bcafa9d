/*
 * Helpers for chat tests: they post a turn, read the streamed answer to its end and sort its
 * events into text, tool outputs and a completion flag.
 */
import type { CanonicalHistory } from '@zenqo/contracts/chat/messages.ts'
import type { serveForTests } from './test-server.ts'
import type { Chunk } from '../areas/chat/turns/answer.ts'

/**
 * `fields` comes last, so a test can continue a conversation or replace the messages.
 */
export const turnBody = (text: string, fields: object = {}) => ({
  turnId: crypto.randomUUID(),
  conversationId: null,
  messages: [{ role: 'user', content: text }],
  ...fields,
})

export async function readStream(response: Response) {
  const events = (await response.text())
    .split('\n\n')
    .filter(Boolean)
    .map(event => event.slice('data: '.length))
  // The end marker is no JSON and has to be left out before parsing. `isWhole` looks for it in the
  // unfiltered list, as the very last event.
  const chunks: Chunk[] = events.filter(event => event !== '[DONE]').map(event => JSON.parse(event))
  return {
    chunks,
    isWhole: events.at(-1) === '[DONE]',
    conversationId: response.headers.get('x-conversation-id')!,
    text: chunks.map(chunk => chunk.delta ?? '').join(''),
    // oxlint-disable-next-line no-explicit-any -- each test knows what its tools return
    outputs: chunks.filter(chunk => chunk.type === 'tool-output-available').map(chunk => chunk.output as any),
  }
}

/** A client of the chat routes for tests. */
export const chatWith = (server: ReturnType<typeof serveForTests>) => ({
  ask: async (text: string, fields?: object) =>
    readStream(await server.asUser('POST /api/chat', turnBody(text, fields))),
  history: async (id: string): Promise<CanonicalHistory> => (await server.asUser(`GET /api/chat/${id}`)).json(),
  async json(route: string, body?: unknown) {
    const response = await server.asUser(route, body)
    // The status is named `http` so that a `status` field in the body doesn't replace it.
    return { http: response.status, ...(await response.json()) }
  },
})
