import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { SchemeHandler } from '../../desktop-shell.ts'
import type { Addresses } from '../addresses.ts'
import { LARGE_PAYLOAD_PATH, type LargePayloads } from './large-payloads.ts'

/**
 * Serves a session's pages at the addresses of the application's own scheme. Without a handler, or when that fails, the
 * page gets no answer at all.
 */
export async function serveScheme(
  addresses: Addresses,
  largePayloads: LargePayloads,
  handler: () => SchemeHandler | null,
): Promise<{ port: number }> {
  const server = createServer(async (request, response) => {
    const { headers, url = '' } = request
    try {
      if (url.startsWith(LARGE_PAYLOAD_PATH)) return await largePayloads.serve(request, response)
      const { status, headers: answered, body } = await handler()!(addresses.toHost(`http://${headers.host}${url}`))
      const translated = Object.entries(answered).map(([name, value]) => [name, addresses.translate(value)])
      response.writeHead(status, Object.fromEntries(translated)).end(body)
    } catch {
      response.destroy()
    }
  })
  server.keepAliveTimeout = 0
  server.unref().listen(0, '127.0.0.1')
  await new Promise(listening => server.once('listening', listening))
  return { port: (server.address() as AddressInfo).port }
}
