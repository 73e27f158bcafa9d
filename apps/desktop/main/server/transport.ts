import type { ServerClock } from '@zenqo/contracts/server-clock.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import type { ShellSystem } from '../../platform/desktop-shell.ts'
import { readAll, type ProductServer } from './product-server.ts'
import { ServerRequestAbortedError } from './server-errors.ts'

export interface ServerTransportRequest {
  method: string
  url: string
  headers: Record<string, string>
  body?: string
  signal?: AbortSignal
  /** From the start of the request to the end of the response; a minute by default. */
  timeoutMs?: number
}
export interface ServerTransportResponse {
  status: number
  /** By their names in lower case. */
  headers: Record<string, string>
  /** The whole body. */
  text(): string
}
/** One exchange with the product server. It never tries again. */
export interface ServerTransport {
  request(request: ServerTransportRequest): Promise<ServerTransportResponse>
}

const SERVER_REQUEST_TIMEOUT_MS = 60_000

type AbortReason = ServerRequestAbortedError['reason']

export function createNetServerTransport({
  server,
  serverClock,
  system,
  time,
}: {
  server: ProductServer
  serverClock: ServerClock
  system: Pick<ShellSystem, 'onSuspend' | 'onResume'>
  time: Time
}): ServerTransport {
  const inFlight = new Set<(reason: AbortReason) => void>()
  const suspend = () => inFlight.forEach(cancel => cancel('suspended'))
  system.onSuspend(suspend)
  system.onResume(suspend)

  return {
    async request({ signal, timeoutMs = SERVER_REQUEST_TIMEOUT_MS, ...request }) {
      const exchange = new AbortController()
      const aborted: Record<AbortReason, string> = {
        timeout: `timed out after ${timeoutMs}ms`,
        cancelled: 'cancelled by its caller',
        suspended: 'aborted across a power transition',
      }
      const cancel = (reason: AbortReason) =>
        exchange.abort(
          new ServerRequestAbortedError(reason, `server request ${aborted[reason]}: ${request.method} ${request.url}`),
        )
      const cancelForCaller = () => cancel('cancelled')
      if (signal?.aborted) cancelForCaller()
      exchange.signal.throwIfAborted()

      inFlight.add(cancel)
      signal?.addEventListener('abort', cancelForCaller)
      const limit = time.after(timeoutMs, () => cancel('timeout'))
      const requestedAt = time.monotonic()
      try {
        const response = await server.request({ ...request, signal: exchange.signal })
        if (!response.redirected) serverClock.observe(response.headers['date'], request.url, requestedAt)
        const text = (await readAll(response.body)).toString()
        return { status: response.status, headers: response.headers, text: () => text }
      } catch (error) {
        exchange.signal.throwIfAborted()
        throw error
      } finally {
        limit.cancel()
        signal?.removeEventListener('abort', cancelForCaller)
        inFlight.delete(cancel)
      }
    },
  }
}
