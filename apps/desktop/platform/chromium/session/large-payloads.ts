import { randomUUID } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { buffer } from 'node:stream/consumers'

/** Where a page of the application fetches and posts large payloads. */
export const LARGE_PAYLOAD_PATH = '/.payloads/'

/** From this size on, a message travels over HTTP: the browser's protocol takes a second for a few megabytes. */
export const LARGE_PAYLOAD_BYTES = 64 * 1024

/** Long messages on their way between the host and a page. Each is taken once. */
export interface LargePayloads {
  /** Returns the path at which the page collects it. */
  leave(payload: Uint8Array): string
  /** What the page left at this path. */
  take(path: string): Uint8Array
  serve(request: IncomingMessage, response: ServerResponse): Promise<void>
}

export function createLargePayloads(): LargePayloads {
  const largePayloads = new Map<string, Uint8Array>()
  const take = (path: string) => {
    const payload = largePayloads.get(path)
    largePayloads.delete(path)
    if (!payload) throw new Error('There is no such payload')
    return payload
  }
  return {
    leave(payload) {
      const path = LARGE_PAYLOAD_PATH + randomUUID()
      largePayloads.set(path, payload)
      return path
    },
    take,
    async serve(request, response) {
      if (!isFromOwnPage(request)) return void response.writeHead(403, { Connection: 'close' }).end()
      // They hold the user's data, which must not reach the disk cache.
      response.setHeader('Cache-Control', 'no-store')
      const path = request.url!
      if (request.method !== 'POST') return void response.end(take(path))
      largePayloads.set(path, new Uint8Array(await buffer(request)))
      response.end()
    },
  }
}

/** Any web page can reach this port, but only the session's own browser reaches it by a name without a port. */
const isFromOwnPage = ({ method, headers: { host = '', origin } }: IncomingMessage) =>
  /^[a-z0-9-]+\.localhost$/.test(host) && (method !== 'POST' || origin === `http://${host}`)
