import { API_ORIGIN, API_WWW_ORIGIN } from '@zenqo/contracts/deployment.ts'
import type { SessionRequest, SessionResponse, ShellSession } from '../../platform/desktop-shell.ts'

/** The way of every call from this host to the product server. */
export interface ProductServer {
  request(request: SessionRequest): Promise<ProductServerResponse>
}
export interface ProductServerResponse extends SessionResponse {
  redirected: boolean
}

const MAX_REDIRECTS = 20
/** Several times the largest attachment. An answer without end would fill the memory. */
const MAX_ANSWER_BYTES = 128 * 1024 * 1024
/** Say who asks, and for whom. */
const PRIVATE_HEADER = /^(authorization|cookie|x-zenqo-expected-.*)$/i

/**
 * Follows redirects as a browser does, but minds what they carry: the user's secrets stay with the product server's
 * own hosts, and nothing goes out in the clear.
 */
export function createProductServer({
  session,
  isDevelopment,
}: {
  session: ShellSession
  /** Then a redirect may also lead to plain http on this machine. */
  isDevelopment: boolean
}): ProductServer {
  return {
    async request(first) {
      let request: SessionRequest = { ...first, redirects: 'return' }
      for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
        const response = await session.request(request)
        const target = redirectTarget(response)
        if (!target) return { ...response, redirected: redirects > 0 }
        if (!isSafe(target, isDevelopment)) throw new Error(`Refused a redirect to ${target.origin}`)
        await readAll(response.body)
        request = redirect(request, response.status, target)
      }
      throw new Error(`Too many redirects from ${first.url}`)
    },
  }
}

export async function readAll(body: AsyncIterable<Uint8Array>): Promise<Buffer> {
  const pieces: Uint8Array[] = []
  let bytes = 0
  for await (const piece of body) {
    bytes += piece.length
    if (bytes > MAX_ANSWER_BYTES) throw new Error('The answer is too large')
    pieces.push(piece)
  }
  return Buffer.concat(pieces)
}

function redirectTarget({ status, headers, url }: SessionResponse) {
  const isRedirect = [301, 302, 303, 307, 308].includes(status) && headers['location'] !== undefined
  return isRedirect ? new URL(headers['location']!, url) : null
}

function isSafe({ protocol, hostname }: URL, isDevelopment: boolean) {
  const isThisMachine = /^(localhost|.*\.localhost|127\.\d+\.\d+\.\d+|\[::1\])$/.test(hostname)
  return protocol === 'https:' || (protocol === 'http:' && isDevelopment && isThisMachine)
}

function redirect({ body, ...request }: SessionRequest, status: number, target: URL): SessionRequest {
  const becomesGet = status === 303 || (status < 303 && request.method === 'POST')
  const staysHome = [API_ORIGIN, API_WWW_ORIGIN].includes(target.origin)
  const headers = Object.entries(request.headers).filter(
    ([name]) => (staysHome || !PRIVATE_HEADER.test(name)) && !(becomesGet && /^content-/i.test(name)),
  )
  const redirected: SessionRequest = { ...request, url: target.href, headers: Object.fromEntries(headers) }
  if (becomesGet) redirected.method = 'GET'
  else if (body !== undefined) redirected.body = body
  return redirected
}
