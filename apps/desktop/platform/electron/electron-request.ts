import type { Readable } from 'node:stream'
import { net, type Session } from 'electron'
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
      // A cached response would outlast a sign-out, and its old `Date` would set the server clock.
      cache: 'no-store',
    })
    const abort = () => {
      reject(signal?.reason)
      outgoing.abort()
    }
    signal?.addEventListener('abort', abort, { once: true })
    // Not at the request's own `close`, which comes as soon as it is sent.
    const release = () => signal?.removeEventListener('abort', abort)
    outgoing.on('error', error => {
      release()
      reject(error)
    })

    let reached = url
    outgoing.on('redirect', (status, _method, target, answered) => {
      // Nobody follows it then, and the request ends here.
      if (redirects === 'return') resolve({ status, statusText: '', url, headers: flatten(answered), body: nothing() })
      reached = target
    })
    outgoing.on('response', response => {
      // Electron's types hide that it is a stream.
      const stream = response as unknown as Readable
      // The error reaches the body's reader; before there is one it would be uncaught.
      stream.on('error', () => {}).on('close', release)
      resolve({
        status: response.statusCode,
        statusText: response.statusMessage,
        url: reached,
        headers: flatten(response.headers),
        body: read(stream, signal),
      })
    })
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

async function* read(stream: Readable, signal: AbortSignal | undefined): AsyncGenerator<Uint8Array> {
  try {
    yield* stream
  } catch (error) {
    signal?.throwIfAborted()
    throw error
  }
}

async function* nothing() {}
