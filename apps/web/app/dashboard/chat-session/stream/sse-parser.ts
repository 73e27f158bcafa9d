/*
 * Turns the bytes of a server-sent event stream into validated chat chunks. `readEventData`
 * decodes the pieces, cuts them into events at blank lines and yields their data; the returned
 * stream takes one payload for each pull, then parses and validates it. Exceeded limits and
 * damaged events throw a `ChatStreamProtocolError` whose code tells them apart. The source is
 * cancelled both after the terminal marker and after an error.
 */
import { uiMessageChunkSchema, type UIMessageChunk } from 'ai'

export const MAX_CHAT_SSE_BYTES = 8 * 1024 * 1024
export const MAX_CHAT_SSE_EVENT_BYTES = 2 * 1024 * 1024
export const MAX_CHAT_SSE_EVENTS = 20_000

const TERMINAL_MARKER = '[DONE]'
const DATA_FIELD = 'data:'

type ProtocolErrorCode =
  | 'malformed_event'
  | 'invalid_utf8'
  | 'too_many_events'
  | 'invalid_chunk'
  | 'stream_too_large'
  | 'event_too_large'
  | 'missing_terminal'

export class ChatStreamProtocolError extends Error {
  override readonly name = 'ChatStreamProtocolError'
  readonly code: ProtocolErrorCode

  constructor(code: ProtocolErrorCode, message: string) {
    super(message)
    this.code = code
  }
}

function protocolError(code: ProtocolErrorCode, message: string): never {
  throw new ChatStreamProtocolError(code, message)
}

/** Strict on purpose: a damaged or cut-off answer must fail, and never pass for a complete one. */
export function parseSseUIMessageChunks(source: ReadableStream<Uint8Array>): ReadableStream<UIMessageChunk> {
  const { validate } = uiMessageChunkSchema()
  if (!validate) throw new Error('The chunk schema has no validator.')
  const reader = source.getReader()
  const payloads = readEventData(reader)
  // Cancelling rejects when the source itself has failed, and that failure is reported by the read.
  const cancel = () => reader.cancel().catch(() => {})

  return new ReadableStream(
    {
      async pull(controller) {
        try {
          const { done, value } = await payloads.next()
          if (done) {
            // The marker can arrive before the source has ended, so the rest is given up here. The
            // cancel is not awaited and cannot delay the close.
            void cancel()
            return controller.close()
          }
          const chunk = await validate(parseJson(value))
          if (!chunk.success) protocolError('invalid_chunk', 'The chat stream contained an invalid control event.')
          controller.enqueue(chunk.value)
        } catch (error) {
          void cancel()
          throw error
        }
      },
      cancel,
    },
    // A failing stream drops its queue. Without one, every chunk before the failure is delivered.
    { highWaterMark: 0 },
  )
}

/** Yields the data of each event, and returns only at the terminal marker. */
async function* readEventData(reader: ReadableStreamDefaultReader<Uint8Array>): AsyncGenerator<string, void> {
  const decoder = new TextDecoder('utf-8', { fatal: true })
  let held = ''
  let bytes = 0
  let events = 0

  for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
    bytes += piece.value.byteLength
    if (bytes > MAX_CHAT_SSE_BYTES) protocolError('stream_too_large', 'The chat stream exceeded its byte limit.')
    held += decode(decoder, piece.value)
    // `held` carries the unfinished event from piece to piece, so this bounds what an answer
    // without blank lines can pile up.
    if (held.length > MAX_CHAT_SSE_EVENT_BYTES) {
      protocolError('event_too_large', 'A chat stream event exceeded its byte limit.')
    }
    for (let boundary = eventBoundary(held); boundary; boundary = eventBoundary(held)) {
      // Comment events and the marker count as well: after 20,000 other events, the marker itself
      // fails.
      if (++events > MAX_CHAT_SSE_EVENTS) protocolError('too_many_events', 'The chat stream exceeded its event limit.')
      const data = eventData(held.slice(0, boundary.index))
      held = held.slice(boundary.index + boundary.length)
      if (data === TERMINAL_MARKER) return
      if (data !== undefined) yield data
    }
  }

  // The flush fails on a character cut in half. Text left over is an event without its blank line,
  // and fails even if it reads as the marker.
  held += decode(decoder)
  if (held.trim()) protocolError('malformed_event', 'The chat stream ended inside an SSE event.')
  protocolError('missing_terminal', 'The chat stream ended before its terminal marker.')
}

/** Without a piece, flushes the decoder. */
function decode(decoder: TextDecoder, piece?: Uint8Array): string {
  try {
    return decoder.decode(piece, { stream: piece !== undefined })
  } catch {
    return protocolError('invalid_utf8', 'The chat stream was not valid UTF-8.')
  }
}

/**
 * Accepts LF and CR LF. A blank line split between two pieces is found once the second piece has
 * been appended.
 */
function eventBoundary(text: string): { index: number; length: number } | null {
  const blankLine = /\r?\n\r?\n/.exec(text)
  return blankLine && { index: blankLine.index, length: blankLine[0].length }
}

/**
 * Returns undefined for an event of comments or empty lines, which the caller skips. Data lines
 * are joined with a line feed, so `data: {"type":` and `data: "start"}` become one JSON text over
 * two lines.
 */
function eventData(event: string): string | undefined {
  const lines = event
    .split(/\r?\n/)
    .map(line => line.trimStart())
    .filter(line => line !== '' && !line.startsWith(':'))
  if (lines.length === 0) return undefined
  if (!lines.every(line => line.startsWith(DATA_FIELD))) {
    protocolError('malformed_event', 'The chat stream contained an unsupported SSE field.')
  }
  return lines.map(line => line.slice(DATA_FIELD.length).trimStart()).join('\n')
}

function parseJson(data: string): unknown {
  try {
    return JSON.parse(data)
  } catch {
    return protocolError('malformed_event', 'The chat stream contained incomplete JSON.')
  }
}
