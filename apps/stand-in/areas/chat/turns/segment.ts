import { eventStream } from '../../../http/event-stream.ts'
import type { Chunk } from './answer.ts'

/** One stream of a turn. It is written whether or not a client reads it, and each reader gets it from its start. */
export interface Segment {
  readonly isClosed: boolean
  push(chunk: Chunk): void
  /** A cut stream lacks its end marker. */
  close(options?: { isCut: boolean }): void
  response(): Response
}

export function createSegment(conversationId: string): Segment {
  const events: (Chunk | '[DONE]')[] = []
  const waiting: (() => void)[] = []
  const wakeReaders = () => waiting.splice(0).forEach(wake => wake())
  let isClosed = false

  async function* read() {
    for (let next = 0; ;) {
      if (next < events.length) yield events[next++]
      else if (isClosed) return
      else await new Promise<void>(wake => waiting.push(wake))
    }
  }

  return {
    get isClosed() {
      return isClosed
    },
    push(chunk) {
      if (!isClosed) events.push(chunk)
      wakeReaders()
    },
    close(options) {
      if (!isClosed && !options?.isCut) events.push('[DONE]')
      isClosed = true
      wakeReaders()
    },
    response: () => eventStream(read(), { 'x-conversation-id': conversationId }),
  }
}
