import { readUIMessageStream, type UIMessage } from 'ai'
import type { StreamedMessage } from '../turns/streamed-message.ts'
import { parseSseUIMessageChunks } from './sse-parser.ts'

/** Yields a copy of the message after each chunk. This module is loaded at the first send. */
export function readSnapshots(
  body: ReadableStream<Uint8Array>,
  start: StreamedMessage,
): AsyncIterable<StreamedMessage> {
  return readUIMessageStream({
    // The reader changes the message that it starts from.
    message: structuredClone(start) as UIMessage,
    stream: parseSseUIMessageChunks(body),
    // Otherwise a cut stream ends like a complete one.
    terminateOnError: true,
  }) as AsyncIterable<StreamedMessage>
}
