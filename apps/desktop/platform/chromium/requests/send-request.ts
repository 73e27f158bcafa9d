import { type IncomingMessage, request as requestHttp } from 'node:http'
import { request as requestHttps } from 'node:https'
import type { SessionRequest, SessionResponse } from '../../desktop-shell.ts'
import { belongsTo, readSetCookie } from '../cookies/cookie.ts'
import type { CookieStore } from '../cookies/cookie-stores.ts'

const MAX_REDIRECTS = 20
const REDIRECTS = [301, 302, 303, 307, 308]

export interface RequestSurroundings {
  userAgent: string
  cookies: () => Promise<CookieStore>
  /** Where a request for this address really goes. */
  localAddress: (url: URL) => URL
}

/** A request of the host with a session's cookies. As many run at once as the host likes. */
export async function sendRequest(request: SessionRequest, around: RequestSurroundings): Promise<SessionResponse> {
  const headers = Object.entries(request.headers).map(([name, value]) => [name.toLowerCase(), value])
  let next: Hop = {
    method: request.method,
    url: new URL(request.url),
    headers: { 'user-agent': around.userAgent, ...Object.fromEntries(headers) },
    body: request.body,
  }
  try {
    for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
      const response = await send(next, request, around)
      const isRedirect = REDIRECTS.includes(response.statusCode!) && response.headers.location !== undefined
      if (!isRedirect || request.redirects === 'return') return describe(response, next.url, request.signal)
      response.resume()
      next = follow(next, response)
    }
    throw new Error(`${request.url} redirects without end`)
  } catch (error) {
    throw request.signal?.aborted ? request.signal.reason : error
  }
}

interface Hop {
  method: string
  url: URL
  headers: Record<string, string>
  body: string | Uint8Array | undefined
}

function follow({ method, url, headers, body }: Hop, { statusCode, headers: answered }: IncomingMessage): Hop {
  const target = new URL(answered.location!, url)
  const isForeign = target.origin !== url.origin
  const becomesGet = statusCode === 303 ? method !== 'HEAD' : statusCode! < 303 && method === 'POST'
  const dropped = [
    ...(isForeign ? ['authorization', 'cookie', 'host'] : []),
    ...(becomesGet ? ['content-length', 'content-type'] : []),
  ]
  return {
    method: becomesGet ? 'GET' : method,
    url: target,
    headers: Object.fromEntries(Object.entries(headers).filter(([name]) => !dropped.includes(name))),
    body: becomesGet ? undefined : body,
  }
}

async function send(
  { method, url, headers, body }: Hop,
  { signal, withCookies = true }: SessionRequest,
  { cookies, localAddress }: RequestSurroundings,
): Promise<IncomingMessage> {
  signal?.throwIfAborted()
  const store = withCookies ? await cookies() : null
  const sent = (await store?.all())?.filter(cookie => belongsTo(cookie, url, Date.now())) ?? []
  const cookie = sent.map(({ name, value }) => `${name}=${value}`).join('; ')

  const target = localAddress(url)
  const response = await new Promise<IncomingMessage>((resolve, reject) => {
    const request = (target.protocol === 'https:' ? requestHttps : requestHttp)(target, {
      method,
      headers: {
        host: url.host,
        ...(cookie && { cookie }),
        ...headers,
        // Node sends the body of a DELETE without a length.
        ...(body !== undefined && { 'content-length': Buffer.byteLength(body) }),
      },
      // A connection of its own for each request: a kept one can close just as the next request goes out on it.
      agent: false,
      ...(signal && { signal }),
    })
    request.once('response', resolve).once('error', reject).end(body)
  })
  // The error reaches the body's reader.
  response.on('error', () => {})
  const set = (response.headers['set-cookie'] ?? []).map(line => readSetCookie(line, url, Date.now()))
  const kept = set.filter(cookie => cookie !== null)
  if (kept.length > 0) await store?.keep(kept)
  return response
}

function describe(response: IncomingMessage, url: URL, signal: AbortSignal | undefined): SessionResponse {
  const headers = Object.entries(response.headersDistinct).filter(([name]) => name !== 'set-cookie')
  return {
    status: response.statusCode!,
    statusText: response.statusMessage ?? '',
    url: url.href,
    headers: Object.fromEntries(headers.map(([name, values = []]) => [name, values.join(', ')])),
    body: read(response, signal),
  }
}

async function* read(response: IncomingMessage, signal: AbortSignal | undefined): AsyncGenerator<Uint8Array> {
  try {
    for await (const piece of response) yield piece as Uint8Array
  } catch (error) {
    throw signal?.aborted ? signal.reason : error
  }
}
