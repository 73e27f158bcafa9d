import type { ApiProxyResponse, ApiProxyResponseHead } from '@zenqo/contracts/desktop/api-proxy.ts'
import { readAll, type ProductServerResponse } from '../../server/product-server.ts'

/** The response headers that the page may see. */
const RESPONSE_HEADERS = [
  'date',
  // Shape streams
  'electric-offset',
  'electric-handle',
  'electric-schema',
  'electric-cursor',
  'electric-up-to-date',
  'electric-snapshot',
  // Schema of the data, and until when the page may read it
  'x-zenqo-data-schema',
  'x-zenqo-admission-verified-at',
  'x-zenqo-admission-expires-at',
  'cache-control',
  'vary',
  'x-content-type-options',
  'retry-after',
  // Chat and local tools
  'x-conversation-id',
  'x-correlation-id',
  'x-agent-run-id',
  'x-local-tool-recovered',
  'x-local-tool-replayed',
  'x-local-tool-reconcile',
  'x-initial-turn-replayed',
  'x-initial-turn-reconcile',
]

export function headOf({ url, redirected, status, headers }: ProductServerResponse): ApiProxyResponseHead {
  const shown = RESPONSE_HEADERS.flatMap(name => (headers[name] === undefined ? [] : [[name, headers[name]]]))
  return {
    url,
    redirected,
    status,
    ok: status >= 200 && status < 300,
    contentType: headers['content-type'] ?? 'application/json',
    headers: Object.fromEntries(shown),
  }
}

export async function readWhole(response: ProductServerResponse): Promise<ApiProxyResponse> {
  return { ...headOf(response), body: copyForPage(await readAll(response.body)) }
}

/** A small buffer lies in Node's shared pool, all of which would be sent to the page with it. */
export const copyForPage = (bytes: Uint8Array) => new Uint8Array(bytes)

/** What the host answers by itself. */
export const refuse = (status: number, text: string): ApiProxyResponse => ({
  url: '',
  redirected: false,
  status,
  ok: false,
  contentType: 'text/plain',
  headers: {},
  body: new TextEncoder().encode(text),
})

export const NETWORK_ERROR = refuse(502, 'network error')
