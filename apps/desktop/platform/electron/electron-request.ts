import { on } from 'node:events'
import { type IncomingMessage, net, type Session } from 'electron'
import type { SessionRequest, SessionResponse } from '../desktop-shell.ts'

/** A request with a session's cookies, made by the system's web engine. */
export function sendRequest(session: Session, request: SessionRequest): Promise<SessionResponse> {
  const { method, url, headers, body, signal, redirects = 'follow', withCookies = true } = request
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted()
    const outgoing = net.request({
      method,
      url,
      session,
      redirect: redirects === 'follow' ? 'follow' : 'manual',
      credentials: withCookies ? 'include' : 'omit',
      useSessionCookies: withCookies,
    })
    const abort = () => {
      reject(signal?.reason)
      outgoing.abort()
    }
    signal?.addEventListener('abort', abort, { once: true })
    outgoing.on('close', () => signal?.removeEventListener('abort', abort))
    outgoing.on('error', reject)

    let reached = url
    outgoing.on('redirect', (status, _method, target, answered) => {
      // Nobody follows it then, and the request ends here.
      if (redirects === 'return') resolve({ status, statusText: '', url, headers: flatten(answered), body: nothing() })
      reached = target
    })
    outgoing.on('response', response =>
      resolve({
        status: response.statusCode,
        statusText: response.statusMessage,
        url: reached,
        headers: flatten(response.headers),
        body: read(response, signal),
      }),
    )
    for (const [name, value] of Object.entries(headers)) outgoing.setHeader(name, value)
    outgoing.end(body instanceof Uint8Array ? Buffer.from(body) : body)
  })
}

const flatten = (headers: Record<string, string | string[]>) =>
  Object.fromEntries(
    Object.entries(headers)
      .map(([name, value]) => [name.toLowerCase(), [value].flat().join(', ')] as const)
      .filter(([name]) => name !== 'set-cookie'),
  )

async function* read(response: IncomingMessage, signal: AbortSignal | undefined): AsyncGenerator<Uint8Array> {
  let isBroken = false
  response.on('aborted', () => (isBroken = true))
  for await (const [piece] of on(response, 'data', { close: ['end', 'aborted'] })) yield piece as Buffer
  signal?.throwIfAborted()
  if (isBroken) throw new Error('The connection broke')
}

async function* nothing() {}
