/*
 * Feeds the parser hand-written byte streams and compares the chunks it delivers and the code it
 * fails with. `parse` enqueues each piece separately, so a test decides where the bytes are split.
 * A failed run still returns the chunks that came before the error.
 */
import { expect, test } from 'vitest'
import { DONE, events } from '../testing/fixtures.ts'
import { MAX_CHAT_SSE_EVENT_BYTES, parseSseUIMessageChunks } from './sse-parser.ts'

const encode = (text: string) => new TextEncoder().encode(text)
const START = events({ type: 'start' })
const emoji = encode(events({ type: 'text-delta', id: 'a', delta: '🙂' }) + DONE)

async function parse(pieces: (string | Uint8Array)[]) {
  const source = new ReadableStream<Uint8Array>({
    start(controller) {
      for (const piece of pieces) controller.enqueue(typeof piece === 'string' ? encode(piece) : piece)
      controller.close()
    },
  })
  const chunks: unknown[] = []
  try {
    for await (const chunk of parseSseUIMessageChunks(source)) chunks.push(chunk)
    return { chunks }
  } catch (error) {
    return { chunks, code: (error as { code: string }).code }
  }
}

// The emoji takes four bytes in UTF-8, so no piece holds it whole and the decoder must keep its
// state between reads.
test('an answer that arrives byte by byte decodes whole', async () => {
  expect(await parse([...emoji].map(byte => Uint8Array.of(byte)))).toEqual({
    chunks: [{ type: 'text-delta', id: 'a', delta: '🙂' }],
  })
})

test('comments, CR LF and several data lines are read, and nothing after the marker', async () => {
  const text = ': ping\r\n\r\ndata: {"type":\r\ndata: "start"}\r\n\n  data:[DONE]\n\nbroken\n\n'
  expect(await parse([text])).toEqual({ chunks: [{ type: 'start' }] })
})

// The large inputs sit just past the limits. `START` and 19,999 comment events make 20,000, so
// `DONE` is one too many; eight pieces of 1 MiB plus their blank lines exceed 8 MiB.
test.each([
  ['no marker', [], 'missing_terminal'],
  ['a marker without its blank line', ['data: [DONE]\n'], 'malformed_event'],
  ['another field', ['event: x\n\n', DONE], 'malformed_event'],
  ['incomplete JSON', ['data: {\n\n', DONE], 'malformed_event'],
  ['an unknown chunk', [events({ type: 'nonsense' }), DONE], 'invalid_chunk'],
  ['half a character', [Uint8Array.of(0xf0, 0x9f)], 'invalid_utf8'],
  ['too many events', [':\n\n'.repeat(19_999), DONE], 'too_many_events'],
  ['an oversized event', [':'.repeat(MAX_CHAT_SSE_EVENT_BYTES + 1)], 'event_too_large'],
  ['too many bytes', Array<string>(8).fill(`${':'.repeat(1024 * 1024)}\n\n`), 'stream_too_large'],
])('%s fails the stream after the chunks before it', async (_, pieces, code) => {
  expect(await parse([START, ...pieces])).toEqual({ chunks: [{ type: 'start' }], code })
})
