/*
 * Sets up a chat session against a scripted server, a test bridge and fake time. The stubbed fetch
 * records each request in `server` and answers it from there, and `write` and `cut` drive the
 * answer of the latest post while the session reads it. `openSession` can be called repeatedly:
 * each call closes the session before it but keeps the storages, the server and the clock, so a
 * test can follow a turn across a reload.
 */
import { QueryClient } from '@tanstack/react-query'
import type { CanonicalChatMessage } from '@zenqo/contracts/chat/messages.ts'
import type { ChatTurnRequest } from '@zenqo/contracts/chat/turn-request.ts'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { onTestFinished, vi } from 'vitest'
import { createAgentChatSession } from '../session/chat-session.ts'
import type { SessionOptions } from '../session/session-core.ts'
// Loaded up front, so that no test waits for the lazy import.
import '../stream/read-snapshots.ts'
import { createMemoryStorage, createTestBridge, uuidOf } from './fixtures.ts'

export const CONVERSATION = uuidOf(1)
export const OTHER_CONVERSATION = uuidOf(2)

/** A saved conversation in which the user and the assistant take turns. */
export const saved = (...texts: string[]): CanonicalChatMessage[] =>
  texts.map((content, index) => ({ id: uuidOf(100 + index), role: index % 2 ? 'assistant' : 'user', content }))

/** Sessions that share a storage, as reloads of one window do, and a server whose answers the test writes. */
export function createTestChat() {
  const time = createFakeTime()
  const bridge = createTestBridge()
  const storage = createMemoryStorage()
  const windowStorage = createMemoryStorage()
  // Replaced by each post, so `write` and `cut` need a post to have been made first.
  let stream: ReadableStreamDefaultController<Uint8Array>

  const server = {
    posts: [] as ChatTurnRequest[],
    stops: [] as unknown[],
    reads: [] as string[],
    history: [] as CanonicalChatMessage[],
    updatedAt: '2026-01-05T09:00:00Z',
    /** Take the place of the usual answers. */
    onPost: null as (() => Response) | null,
    onRead: null as (() => Response | Promise<Response>) | null,
    onStop: null as (() => Promise<Response>) | null,
    /** Writes to the answer of the latest post. */
    async write(text: string) {
      stream.enqueue(new TextEncoder().encode(text))
      // Advancing by zero moves no clock time, but gives the session its turn to handle the new
      // text before the test goes on.
      await time.advance(0)
    },
    async cut() {
      stream.close()
      await time.advance(0)
    },
  }

  // A GET is a read of a conversation and a path ending in `/stop` is a stop; whatever else
  // arrives is recorded as a turn's post. A hook left at null falls through to the usual answer.
  vi.stubGlobal('fetch', async (path: string, { method, body, signal }: RequestInit) => {
    signal?.throwIfAborted()
    if (method === 'GET') {
      server.reads.push(path)
      // The answer takes its id from the last segment of the path, so it fits whichever
      // conversation was asked for.
      const conversation = { id: path.split('/').at(-1), updatedAt: server.updatedAt }
      return server.onRead?.() ?? Response.json({ conversation, messages: server.history })
    }
    if (path.endsWith('/stop')) {
      server.stops.push(JSON.parse(String(body)))
      return server.onStop?.() ?? Response.json({})
    }
    server.posts.push(JSON.parse(String(body)))
    const answer = new ReadableStream<Uint8Array>({
      // `start` runs while the stream is being constructed, so `stream` is set before the response
      // is handed out.
      start(controller) {
        stream = controller
        // A real fetch also fails the body of its response when the signal aborts, with the reason
        // of the signal.
        signal?.addEventListener('abort', () => controller.error(signal.reason))
      },
    })
    return server.onPost?.() ?? new Response(answer, { headers: { 'X-Conversation-Id': CONVERSATION } })
  })

  // Does nothing until a session is open, so the first `openSession` and the cleanup can call it
  // without a check.
  let close = () => {}
  onTestFinished(() => {
    close()
    vi.unstubAllGlobals()
  })

  /** Ends the previous session, and starts the next. `addressedId`: the conversation that the page's address names. */
  async function openSession({ addressedId, ...options }: Partial<SessionOptions> & { addressedId?: string } = {}) {
    // The old session must stop first, or two sessions would work on the same storage at once.
    close()
    const session = createAgentChatSession({
      scope: { userId: uuidOf(8), workspaceId: uuidOf(9) },
      hasAccess: () => true,
      db: null,
      queryClient: new QueryClient({ defaultOptions: { queries: { retry: false, networkMode: 'always' } } }),
      keep: null,
      host: { bridge, time },
      storage,
      windowStorage,
      reportError() {},
      ...options,
    })
    const stops = [session.open(), session.followGroupFills()]
    // Comes before `resume`, so the addressed conversation is already requested when the session
    // picks up earlier work. The promise is not awaited here.
    if (addressedId) void session.dispatch.hydrateConversation(addressedId)
    session.resume()
    close = () => stops.forEach(stop => stop())
    await time.advance(0)
    return {
      ...session,
      ...session.dispatch,
      // Reads the state at the time of the call, so a test can call it again after each step.
      texts: () => session.getState().messages.map(turn => turn.text),
      async ask(...args: Parameters<typeof session.dispatch.sendMessage>) {
        session.dispatch.sendMessage(...args)
        await time.advance(0)
      },
    }
  }

  return { time, bridge, storage, server, openSession }
}
