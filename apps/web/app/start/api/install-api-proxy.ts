import type { ApiProxyRequest } from '@zenqo/contracts/desktop/api-proxy.ts'
import type { ZenqoDesktop } from '@zenqo/contracts/desktop-bridge.ts'
import { toApiPath } from './api-path.ts'
import { toFetchResponse } from './responses.ts'
import { streamedFetch } from './streamed-fetch.ts'
import { abortError, withAbortSignal } from './with-abort-signal.ts'

const STREAMED_PATH = /^\/api\/chat(?:[/?]|$)/

type ApiHost = Pick<ZenqoDesktop, 'apiRequest' | 'apiStreamStart' | 'apiStreamAbort'>

export interface ApiProxyOptions {
  host: ApiHost
  /** The signed-in user's, or null. Calls that bring an authorization of their own don't ask for it. */
  accessToken: () => Promise<string | null>
  /** Whether the page is being unloaded. Default: never. */
  isUnloading?: () => boolean
}

let installed = false

/** From now on, the page's fetch has the host make every call to the product server. */
export function installApiProxy(options: ApiProxyOptions): void {
  if (installed) return
  installed = true
  let isUnloading = false
  globalThis.addEventListener?.('pagehide', () => (isUnloading = true))
  globalThis.addEventListener?.('pageshow', () => (isUnloading = false))
  globalThis.fetch = createProxiedFetch(
    { ...options, isUnloading: () => isUnloading },
    globalThis.fetch.bind(globalThis),
  )
}

/** A fetch that keeps to the standard, except that the host follows redirects and knows no cookies of the page. */
export function createProxiedFetch(
  { host, accessToken, isUnloading }: ApiProxyOptions,
  directFetch: typeof fetch,
): typeof fetch {
  let lastToken: string | null = null
  /** An unloading page runs no further task, so a call that waited for the session would never leave. */
  async function readToken() {
    if (!isUnloading?.()) lastToken = await accessToken().catch(() => null)
    return lastToken
  }

  return async (input, options) => {
    const path = toApiPath(input instanceof Request ? input.url : String(input))
    if (path === null) return directFetch(input, options)

    const { method, headers, signal, body } = await readRequest(input, options)
    if (signal.aborted) throw abortError()
    if (!headers.has('authorization')) {
      const token = await withAbortSignal(readToken(), signal)
      if (token) headers.set('authorization', `Bearer ${token}`)
    }
    const request: ApiProxyRequest = {
      method,
      path,
      headers: Object.fromEntries(headers),
      ...(body !== null && { body }),
    }
    // The host aborts a document's streams when it goes, and a keep-alive call has to outlive it.
    if (STREAMED_PATH.test(path) && !options?.keepalive) return streamedFetch(host, request, signal)
    return toFetchResponse(
      await (method === 'GET' ? readWhole(host, request, signal) : withAbortSignal(host.apiRequest(request), signal)),
    )
  }
}

/** An aborted read ends at the host too. A change runs to its end. */
function readWhole(host: ApiHost, request: ApiProxyRequest, signal: AbortSignal) {
  const id = crypto.randomUUID()
  const abort = () => host.apiStreamAbort(id)
  signal.addEventListener('abort', abort)
  const answer = host.apiRequest({ ...request, id }).finally(() => signal.removeEventListener('abort', abort))
  return withAbortSignal(answer, signal)
}

/** Has the platform's `Request` read the arguments, which can take many forms, and encode a body that isn't text. */
async function readRequest(input: RequestInfo | URL, options: RequestInit | undefined) {
  const text = typeof options?.body === 'string' ? options.body : null
  const request = new Request(input, text === null ? options : { ...options, body: null })
  const body = text ?? (request.body && new Uint8Array(await request.arrayBuffer()))
  return { method: request.method.toUpperCase(), headers: new Headers(request.headers), signal: request.signal, body }
}
