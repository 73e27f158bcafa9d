/*
 * Bridges Node's HTTP server and handlers written against the web's `Request` and `Response`. Each
 * incoming message is turned into a `Request`, answered, and its response is streamed back. A
 * caller that leaves aborts the request's signal, and breaks the pipeline that writes the body.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { ReadableStream } from 'node:stream/web'
import { statusOf } from './responses.ts'

export interface RunningServer {
  origin: string
  stop(): Promise<void>
}

/** Returns on this computer alone. Port 0 takes a free one. */
export async function serve(
  port: number,
  answer: (request: Request) => Response | Promise<Response>,
): Promise<RunningServer> {
  const server = createServer(async (incoming, outgoing) => {
    try {
      const gone = new AbortController()
      // `close` also comes after a complete answer, when the abort finds nothing left to stop.
      outgoing.once('close', () => gone.abort())
      await write(await answer(read(incoming, gone.signal)), outgoing)
    } catch (error) {
      // A failing pipeline destroys `outgoing`, so a caller that left and a body that broke midway
      // both end here, unlogged.
      if (outgoing.destroyed) return
      console.error(`[stand-in] ${incoming.method} ${incoming.url}`, error)
      if (outgoing.headersSent) outgoing.destroy()
      else outgoing.writeHead(500, { 'content-type': 'application/json' }).end('{"error":"internal"}')
    }
  })
  // Without the `error` listener a port in use would leave this promise pending.
  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(port, '127.0.0.1', resolve))
  const address = server.address()
  if (address === null || typeof address === 'string') throw new Error('The server has no port')
  return {
    origin: `http://127.0.0.1:${address.port}`,
    stop: () =>
      new Promise(resolve => {
        // `close` calls back only when the last connection has ended, so open event streams would
        // hold it up without the next line.
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
}

/** `signal` aborts once nobody waits for the answer. */
function read(incoming: IncomingMessage, signal: AbortSignal): Request {
  const headers = Object.entries(incoming.headersDistinct).flatMap(([name, values = []]) =>
    values.map((value): [string, string] => [name, value]),
  )
  const hasBody = incoming.method !== 'GET' && incoming.method !== 'HEAD'
  // The host comes from the caller's header, and the router picks the site by it. `Request`
  // refuses a body for GET and HEAD, and needs `duplex` for one that streams.
  return new Request(`http://${incoming.headers.host ?? 'localhost'}${incoming.url}`, {
    method: incoming.method ?? 'GET',
    headers,
    signal,
    ...(hasBody && { body: Readable.toWeb(incoming) as globalThis.ReadableStream, duplex: 'half' }),
  })
}

/** Node adds the `Date` header, by which callers tell the server's time. */
async function write(response: Response, outgoing: ServerResponse) {
  // A flat list of names and values keeps every `set-cookie`.
  outgoing.writeHead(statusOf(response), [...response.headers].flat())
  if (response.body) await pipeline(Readable.fromWeb(response.body as ReadableStream), outgoing)
  else outgoing.end()
}
